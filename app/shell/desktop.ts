import { spawn } from 'node:child_process';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { pause } from '../pause.ts';
import { type Browser, startBrowser } from './browser.ts';
import { becomeOnlyCopy } from './only-copy.ts';
import type { ShellPrinting } from './printing/printing.ts';
import type { Shell, WindowStart } from './shell.ts';

/** How long the browser of a copy that was killed or restarted may take to end. */
const OLD_BROWSER_MS = 15_000;

/** Where this machine's till keeps its settings and its database; `TORVEL_USERDATA` moves it. */
export function userDataFolder(env = process.env): string {
  if (env.TORVEL_USERDATA) return env.TORVEL_USERDATA;
  const base = env.APPDATA ?? env.XDG_CONFIG_HOME ?? join(homedir(), '.config');
  return join(base, 'torvel-till');
}

/** The shell of this process, or null when another copy holds the lock; that copy has then been told. */
export async function openShell(userDataPath: string): Promise<Shell | null> {
  const secondCopy: (() => void)[] = [];
  const quitting: (() => 'hold' | 'go')[] = [];
  let begun: { browser: Browser; start: WindowStart } | null = null;
  let startAgain = false;
  let loadedPrinting: Promise<ShellPrinting> | undefined;

  await previousCopyEnded();
  const first = await becomeOnlyCopy(userDataPath, () => {
    for (const listener of secondCopy) listener();
  });
  if (!first) return null;

  function exit(code: number): void {
    begun?.browser.process.kill();
    if (!startAgain) process.exit(code);
    // A program that started this one and lives as long as it does starts the next copy, too.
    if (process.send) process.send('relaunch', () => process.exit(code));
    else {
      startNextCopy();
      process.exit(code);
    }
  }

  function beginWindow(start: WindowStart): void {
    const extra = start.developerTools ? ['--auto-open-devtools-for-tabs'] : [];
    const browser = startBrowser(join(userDataPath, 'browser'), pathToFileURL(start.firstPage).href, extra);
    begun = { browser, start };
  }

  /** Loaded at the first print: the window waits for all that this file imports. */
  function printing(): Promise<ShellPrinting> {
    loadedPrinting ??= import('./printing/printing.ts').then(({ browserPrinting }) =>
      browserPrinting(() => begun?.browser.tools, userDataPath),
    );
    return loadedPrinting;
  }

  return {
    userDataPath,
    beginWindow,
    listPrinters: async () => (await printing()).listPrinters(),
    printDocument: async (job) => (await printing()).printDocument(job),

    async openWindow(options) {
      const { bindWindow } = await import('./window.ts');
      const giveUpAt = Date.now() + OLD_BROWSER_MS;
      for (;;) {
        if (!begun) throw new Error('No window was begun');
        const { browser, start } = begun;
        try {
          return await bindWindow(browser, options);
        } catch (error) {
          // The old browser still holds the profile: a new one ends at once without a window of its own.
          browser.process.kill();
          if (Date.now() > giveUpAt) throw error;
          await pause(250);
          beginWindow(start);
        }
      }
    },

    quit() {
      const held = quitting.map((listener) => listener()).includes('hold');
      if (!held) exit(0);
    },
    onQuit: (listener) => void quitting.push(listener),
    exit,
    relaunch() {
      startAgain = true;
    },
    onSecondCopy: (listener) => void secondCopy.push(listener),
  };
}

function startNextCopy(): void {
  spawn(process.execPath, [...process.execArgv, ...process.argv.slice(1)], {
    detached: true,
    stdio: 'ignore',
    env: { ...process.env, TORVEL_AFTER: String(process.pid) },
  }).unref();
}

/** A copy that a restart has started waits for the one before it, which holds the lock to its end. */
async function previousCopyEnded(): Promise<void> {
  const pid = Number(process.env.TORVEL_AFTER);
  delete process.env.TORVEL_AFTER;
  for (let waited = 0; pid && waited < 10_000; waited += 50) {
    try {
      process.kill(pid, 0);
    } catch {
      return;
    }
    await pause(50);
  }
}
