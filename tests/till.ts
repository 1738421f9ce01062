import { type ChildProcess, spawn } from 'node:child_process';
import { createWriteStream, existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { systemProtection } from '../app/config/protection.ts';
import { createConfigStore } from '../app/config/store.ts';
import type { Counter } from '../practice-shop/counter/counter.ts';
import type { Shop } from '../practice-shop/server.ts';

const root = resolve(import.meta.dirname, '..');

/**
 * The data and the devices of a till, which stay between its starts. `TORVEL_KEEP=1` keeps the data after the
 * test, so that a developer can look at them.
 */
export interface Machine {
  userDataPath: string;
  /** The environment variables by which the till finds the devices. */
  env: Record<string, string>;
  remove(): void;
}

/** The whole program in its real window. `page` is whatever page the window shows. */
export interface Till {
  page: Page;
  process: ChildProcess;
  /** Closes the window, like its close button. */
  close(): Promise<void>;
  kill(): Promise<void>;
}

/** A new machine that knows its shop's address, as if a user had typed it, and the counter's devices. */
export async function newMachine(shop: Shop, counter?: Counter): Promise<Machine> {
  const userDataPath = mkdtempSync(join(tmpdir(), 'till-'));
  const store = createConfigStore({ userDataPath, protection: await systemProtection(userDataPath) });
  store.save({ ...store.load(), ...counter?.config, server_url: shop.url });
  return {
    userDataPath,
    // Without a counter nothing listens at this address. So no test prints on a real printer of
    // this computer.
    env: {
      TORVEL_CUPS: '127.0.0.1:1',
      TORVEL_UPDATE_BASES: '',
      TORVEL_DOWNLOADS: join(userDataPath, 'downloads'),
      ...counter?.env,
    },
    remove() {
      if (process.env.TORVEL_KEEP) console.log('Left to look at:', userDataPath);
      else rmSync(userDataPath, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
    },
  };
}

export async function startTill({ userDataPath, env }: Machine): Promise<Till> {
  rmSync(debugPortFile(userDataPath), { force: true });
  const till = spawn(process.execPath, ['app/start.mjs'], {
    cwd: root,
    env: { ...process.env, ...env, TORVEL_USERDATA: userDataPath, TORVEL_DEBUG_PORT: '0' },
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  const log = createWriteStream(join(userDataPath, 'till.log'), { flags: 'a' });
  till.stdout.pipe(log, { end: false });
  till.stderr.pipe(log, { end: false });
  const ended = new Promise<void>((resolve) => till.on('exit', () => resolve()));

  const page = await windowOf(userDataPath, () => till.exitCode !== null);

  return {
    page,
    process: till,
    async close() {
      await page.close().catch(() => {});
      await ended;
    },
    async kill() {
      till.kill('SIGKILL');
      await ended;
    },
  };
}

const debugPortFile = (userDataPath: string, profile = 'browser') =>
  join(userDataPath, profile, 'DevToolsActivePort');

/** Waits until a till has a window, and returns its page. */
export async function windowOf(
  userDataPath: string,
  hasEnded = () => false,
  profile?: string,
): Promise<Page> {
  const file = debugPortFile(userDataPath, profile);
  while (!hasEnded()) {
    await new Promise((resolve) => setTimeout(resolve, 50));
    if (!existsSync(file)) continue;
    const [port, path] = readFileSync(file, 'utf8').split('\n');
    if (!path) continue;
    const browser = await chromium.connectOverCDP(`ws://127.0.0.1:${port}${path}`);
    const page = browser.contexts()[0]?.pages()[0];
    if (page) {
      page.setDefaultTimeout(15_000);
      return page;
    }
    await browser.close();
  }
  throw new Error('The till ended before it had a window');
}
