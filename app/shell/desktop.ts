import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { pause } from '../pause.ts';
import { errorText } from '../records/result.ts';
import { type Browser, isProfileInUse, startBrowser } from './browser.ts';
import { becomeOnlyCopy } from './only-copy.ts';
import { fileAddress } from './page-addresses.ts';
import type { ShellPrinting } from './printing/printing.ts';
import type { Shell, WindowStart } from './shell.ts';

/** How long to wait for the old browser after the till was killed or restarted. */
const OLD_BROWSER_MS = 15_000;
/** How long the till's own browser may take at the end to save what its pages have stored. */
const CLOSE_BROWSER_MS = 2000;

/** The folder in which the till keeps its settings and its database. `TORVEL_USERDATA` names another one. */
export function userDataFolder(env = process.env): string {
  if (env.TORVEL_USERDATA) return env.TORVEL_USERDATA;
  const base = env.APPDATA ?? env.XDG_CONFIG_HOME ?? join(homedir(), '.config');
  return join(base, 'torvel-till');
}

/**
 * Creates the shell of this process. Returns null if another copy of the till is running,
 * which then knows of this start.
 */
export async function openShell(userDataPath: string): Promise<Shell | null> {
  const secondCopyListeners: (() => void)[] = [];
  const quitListeners: (() => 'hold' | 'go')[] = [];
  const profile = join(userDataPath, 'browser');
  let startedWindow: { browser: Browser; start: WindowStart } | null = null;
  let browserClosed: Promise<void> | undefined;
  let shouldRelaunch = false;
  let loadedPrinting: Promise<ShellPrinting> | undefined;

  await waitForPreviousCopy();
  const isFirstCopy = await becomeOnlyCopy(userDataPath, () => {
    for (const listener of secondCopyListeners) listener();
  });
  if (!isFirstCopy) return null;

  /**
   * Closes the browser properly, because a killed browser loses what its pages have stored in the last
   * seconds. The time limit starts with the first call.
   */
  function closeBrowser(): Promise<void> {
    startedWindow?.browser.tools.send('Browser.close').catch(() => {});
    browserClosed ??= killBrowserAfter(startedWindow?.browser.process, CLOSE_BROWSER_MS);
    return browserClosed;
  }

  async function exit(code: number): Promise<void> {
    await closeBrowser();
    if (!shouldRelaunch) process.exit(code);
    // If another program has started the till and listens to it, that program also starts the next copy.
    if (process.send) process.send('relaunch', () => process.exit(code));
    else {
      startNextCopy();
      process.exit(code);
    }
  }

  function beginWindow(start: WindowStart): void {
    const extra = start.developerTools ? ['--auto-open-devtools-for-tabs'] : [];
    try {
      startedWindow = { browser: startBrowser(profile, fileAddress(start.firstPage), extra), start };
    } catch (error) {
      exitWithoutWindow(errorText(error));
    }
  }

  /** Loads the code for printing when it is first needed. An import above would delay the main window. */
  function loadPrinting(): Promise<ShellPrinting> {
    loadedPrinting ??= import('./printing/printing.ts').then(({ createBrowserPrinting }) =>
      createBrowserPrinting(() => startedWindow?.browser.tools, userDataPath),
    );
    return loadedPrinting;
  }

  return {
    userDataPath,
    beginWindow,
    listPrinters: async () => (await loadPrinting()).listPrinters(),
    printDocument: async (job) => (await loadPrinting()).printDocument(job),

    async openWindow(options) {
      const { connectWindow } = await import('./window.ts');
      const giveUpAt = Date.now() + OLD_BROWSER_MS;
      let wasFree = false;
      for (;;) {
        if (!startedWindow) throw new Error('No window was begun');
        const { browser, start } = startedWindow;
        try {
          return await connectWindow(browser, options);
        } catch (error) {
          await killBrowserAfter(browser.process, 1000);
          // While an old browser still uses the profile, a new one ends immediately and opens no window.
          const isFree = !isProfileInUse(profile);
          if ((isFree && wasFree) || Date.now() > giveUpAt) {
            const { spawnfile, exitCode } = browser.process;
            exitWithoutWindow(
              `${spawnfile}: ${errorText(error)} (exit code ${exitCode}; TORVEL_BROWSER_LOG=1 shows more)`,
            );
          }
          wasFree = isFree;
          await pause(250);
          beginWindow(start);
        }
      }
    },

    quit() {
      // The host is still working while the browser closes, so it gets the last requests of the pages.
      void closeBrowser();
      const held = quitListeners.map((listener) => listener()).includes('hold');
      if (!held) exit(0);
    },
    onQuit: (listener) => void quitListeners.push(listener),
    exit,
    relaunch() {
      shouldRelaunch = true;
    },
    onSecondCopy: (listener) => void secondCopyListeners.push(listener),
  };
}

/** Gives the browser some time to end by itself, then kills it. */
async function killBrowserAfter(browser: ChildProcess | undefined, ms: number): Promise<void> {
  if (browser?.exitCode !== null || browser.signalCode) return;
  await Promise.race([once(browser, 'exit').catch(() => {}), pause(ms)]);
  browser.kill();
}

/** Prints one line for the person who installs the till, without a stack trace. */
function exitWithoutWindow(reason: string): never {
  console.error('The till has no window.', reason);
  process.exit(1);
}

function startNextCopy(): void {
  spawn(process.execPath, [...process.execArgv, ...process.argv.slice(1)], {
    detached: true,
    stdio: 'ignore',
    env: { ...process.env, TORVEL_AFTER: String(process.pid) },
  }).unref();
}

/**
 * After a restart, the new copy waits until the old one has ended, because the old
 * one keeps the lock until then.
 */
async function waitForPreviousCopy(): Promise<void> {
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
