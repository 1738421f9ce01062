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

/** How long the browser of a copy that was killed or restarted may take to end. */
const OLD_BROWSER_MS = 15_000;
/** How long our own may take to write down what its pages have stored. */
const CLOSE_BROWSER_MS = 2000;

/** Where this machine's till keeps its settings and its database; `TORVEL_USERDATA` moves it. */
export function userDataFolder(env = process.env): string {
  if (env.TORVEL_USERDATA) return env.TORVEL_USERDATA;
  const base = env.APPDATA ?? env.XDG_CONFIG_HOME ?? join(homedir(), '.config');
  return join(base, 'torvel-till');
}

/** The shell of this process, or null when another copy holds the lock; that copy has then been told. */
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

  /** Killed, it would lose what a page stored in its last seconds. The time counts from the first call. */
  function closeBrowser(): Promise<void> {
    startedWindow?.browser.tools.send('Browser.close').catch(() => {});
    browserClosed ??= waitForBrowserEnd(startedWindow?.browser.process, CLOSE_BROWSER_MS);
    return browserClosed;
  }

  async function exit(code: number): Promise<void> {
    await closeBrowser();
    if (!shouldRelaunch) process.exit(code);
    // A program that started this one and lives as long as it does starts the next copy, too.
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

  /** Loaded at the first print: the window waits for all that this file imports. */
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
          await waitForBrowserEnd(browser.process, 1000);
          // While an old browser still holds the profile, a new one ends at once without a window of its own.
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
      // What a page says last still finds the host at work.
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

/** Leaves a browser some time to end by itself. */
async function waitForBrowserEnd(browser: ChildProcess | undefined, ms: number): Promise<void> {
  if (browser?.exitCode !== null || browser.signalCode) return;
  await Promise.race([once(browser, 'exit').catch(() => {}), pause(ms)]);
  browser.kill();
}

/** Whoever sets a till up reads one line, and not where in the program it was noticed. */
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

/** A copy that a restart has started waits for the one before it, which holds the lock to its end. */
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
