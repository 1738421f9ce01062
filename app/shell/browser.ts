import { type ChildProcess, spawn } from 'node:child_process';
import { accessSync, constants, existsSync, mkdirSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import { basename, delimiter, dirname, join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { connectDevTools, type DevTools } from './devtools.ts';

export interface Browser {
  process: ChildProcess;
  tools: DevTools;
}

const PROGRAM_NAMES =
  process.platform === 'win32'
    ? ['msedge.exe', 'chrome.exe']
    : ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'microsoft-edge'];

/** Finds the installed Edge, Chrome or Chromium. `TORVEL_BROWSER` can name another browser. */
export function findBrowser(env = process.env): string {
  if (env.TORVEL_BROWSER) return env.TORVEL_BROWSER;
  const folders = (env.PATH ?? '').split(delimiter);
  for (const base of [env['ProgramFiles(x86)'], env.ProgramFiles, env.LOCALAPPDATA]) {
    if (base) folders.push(join(base, 'Microsoft/Edge/Application'), join(base, 'Google/Chrome/Application'));
  }
  for (const name of PROGRAM_NAMES) {
    for (const folder of folders) {
      const path = join(folder, name);
      try {
        accessSync(path, constants.X_OK);
        return path;
      } catch {
        // not in this folder
      }
    }
  }
  throw new Error('Chromium or Edge is not installed (TORVEL_BROWSER can name its program file)');
}

/**
 * Without these switches, a browser that an administrator starts on Windows starts itself once more. The till
 * has no pipe to that second process.
 */
export const SINGLE_START_SWITCHES = ['--do-not-de-elevate', '--edge-skip-compat-layer-relaunch'];

/** For every browser that the till starts, with or without a window. */
const COMMON_SWITCHES = [
  ...SINGLE_START_SWITCHES,
  '--remote-debugging-pipe',
  '--disable-background-networking',
  '--disable-component-update',
  // The user root can start the browser only without its sandbox. All other users keep the sandbox.
  ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
];

/** Starts the installed browser. It ends when its pipe closes, so it never outlives this process. */
export function runBrowser(switches: string[], program = findBrowser()): Browser {
  const child = spawn(program, [...COMMON_SWITCHES, ...switches], {
    stdio: ['ignore', 'ignore', process.env.TORVEL_BROWSER_LOG ? 'inherit' : 'ignore', 'pipe', 'pipe'],
  });
  // Ignore this error. If the browser could not start, its pipe closes, and then all commands to it fail.
  child.on('error', () => {});
  return {
    process: child,
    tools: connectDevTools(child.stdio[3] as Writable, child.stdio[4] as Readable),
  };
}

/**
 * For a browser with a window. A till needs no tabs, no translation bar and no background
 * services of the browser's maker.
 */
const WINDOW_SWITCHES = [
  '--lang=ru',
  '--no-first-run',
  '--no-default-browser-check',
  '--test-type',
  '--noerrdialogs',
  '--hide-crash-restore-bubble',
  '--disable-sync',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-pinch',
  '--overscroll-history-navigation=0',
  '--autoplay-policy=no-user-gesture-required',
  '--password-store=basic',
  // Even if the main window is minimised or covered, the timers of its page must run, and it must look for
  // the server and print.
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  '--disable-features=BackForwardCache,Translate,CalculateNativeWinOcclusion,msSmartScreenProtection',
  // With the graphics drivers of some old computers, the main window would stay empty.
  '--disable-gpu',
  '--disable-gpu-compositing',
];

/**
 * Switches off what the browser would show above the till's page: translations, saved
 * passwords and filled-in fields.
 */
const PREFERENCES = {
  translate: { enabled: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  browser: { enable_spellchecking: false },
};

function prepareProfile(profile: string): void {
  try {
    // Earlier versions left the access keys of card terminals in this cache.
    rmSync(join(profile, 'Default', 'Cache'), { recursive: true, force: true });
  } catch {
    // A browser that is still closing may use these files. Then the next start deletes them.
  }
  const file = join(profile, 'Default', 'Preferences');
  if (existsSync(file)) return;
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, JSON.stringify(PREFERENCES));
}

/**
 * `--kiosk` means full screen without the browser's hint on how to leave it. In Edge the same switch starts a
 * guest session, which forgets at each start what the pages have stored. So Edge gets another switch, and
 * shows the hint for some seconds.
 */
export function fullScreenSwitch(program: string): string {
  return /edge/i.test(basename(program)) ? '--start-fullscreen' : '--kiosk';
}

/** Starts the browser with one full-screen window that shows only `page`. */
export function startBrowser(profile: string, page: string, extra: string[] = []): Browser {
  prepareProfile(profile);
  const program = findBrowser();
  const folderSwitches = [`--user-data-dir=${profile}`, `--disk-cache-dir=${join(profile, 'cache')}`];
  const switches = [...WINDOW_SWITCHES, fullScreenSwitch(program), ...folderSwitches, `--app=${page}`];
  if (process.env.TORVEL_DEBUG_PORT) {
    switches.push(`--remote-debugging-port=${process.env.TORVEL_DEBUG_PORT}`);
  }
  return runBrowser([...switches, ...extra], program);
}

/**
 * A running browser leaves a lock file in its profile. If the browser was killed, only Windows removes this
 * file. On other systems it contains the browser's process id, which is checked here.
 */
export function isProfileInUse(profile: string): boolean {
  if (process.platform === 'win32') return existsSync(join(profile, 'lockfile'));
  try {
    const [pid] = readlinkSync(join(profile, 'SingletonLock')).split('-').slice(-1);
    return process.kill(Number(pid), 0);
  } catch {
    return false;
  }
}
