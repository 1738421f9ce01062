import { spawn } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { chromium } from 'playwright-core';
import { pause } from '../../app/pause.ts';
import { findBrowser, SINGLE_START_SWITCHES } from '../../app/shell/browser.ts';
import { median, reportRatio } from './report.ts';

const root = resolve(import.meta.dirname, '../..');
const ROUNDS = 7;

/**
 * Measures the time from the program's start to its first painted page, and compares it with a browser window
 * that opens the same page without the till.
 */
async function benchStart(): Promise<void> {
  const home = mkdtempSync(join(tmpdir(), 'till-bench-'));
  const bareProfile = join(home, 'bare');
  const page = pathToFileURL(join(root, 'build/renderer/setup.html')).href;
  const browserArgs = [...SINGLE_START_SWITCHES, ...(process.getuid?.() === 0 ? ['--no-sandbox'] : [])];
  const bare: number[] = [];
  const till: number[] = [];
  // The first round does not count, because it fills the browser's profile and the system's caches.
  for (let round = 0; round <= ROUNDS; round++) {
    const bareArgs = [`--app=${page}`, `--user-data-dir=${bareProfile}`, '--no-first-run', ...browserArgs];
    const bareMs = await measureFirstPaint(
      findBrowser(),
      [...bareArgs, '--remote-debugging-port=0'],
      bareProfile,
    );
    const tillMs = await measureFirstPaint(process.execPath, ['app/start.mjs'], join(home, 'browser'), {
      TORVEL_USERDATA: home,
      TORVEL_DEBUG_PORT: '0',
      TORVEL_UPDATE_BASES: '',
    });
    if (round === 0) continue;
    bare.push(bareMs);
    till.push(tillMs);
  }
  rmSync(home, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
  reportRatio('start to the first painted page / bare window', median(till), median(bare), 1.2);
}

async function measureFirstPaint(
  command: string,
  args: string[],
  profile: string,
  env: Record<string, string> = {},
): Promise<number> {
  const portFile = join(profile, 'DevToolsActivePort');
  rmSync(portFile, { force: true });
  const started = Date.now();
  const program = spawn(command, args, { cwd: root, env: { ...process.env, ...env }, stdio: 'ignore' });
  const ended = new Promise((resolve) => program.on('exit', resolve));
  try {
    // Do not connect to the browser yet, because this would slow the start. The page itself remembers when it
    // was painted.
    await pause(2500);
    while (!existsSync(portFile)) {
      if (program.exitCode !== null) throw new Error(`${command} ended before it had a window`);
      await pause(100);
    }
    return Math.round((await readPaintTime(portFile)) - started);
  } finally {
    program.kill();
    await ended;
    await pause(300);
  }
}

async function readPaintTime(portFile: string): Promise<number> {
  const [port, path] = readFileSync(portFile, 'utf8').split('\n');
  const browser = await chromium.connectOverCDP(`ws://127.0.0.1:${port}${path}`);
  try {
    const page = browser.contexts()[0]!.pages()[0]!;
    const painted = await page.waitForFunction(
      `performance.timeOrigin + performance.getEntriesByName('first-contentful-paint')[0]?.startTime`,
    );
    return Number(await painted.jsonValue());
  } finally {
    await browser.close();
  }
}

if (process.argv[1] === import.meta.filename) await benchStart();
