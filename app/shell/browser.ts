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

/** Chromium or Edge as installed; `TORVEL_BROWSER` names another one. */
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

/** Else a browser that an administrator starts on Windows starts itself once more, and that one has no pipe. */
export const SINGLE_START_SWITCHES = ['--do-not-de-elevate', '--edge-skip-compat-layer-relaunch'];

/** For every browser that is started here, with a window or without. */
const COMMON_SWITCHES = [
  ...SINGLE_START_SWITCHES,
  '--remote-debugging-pipe',
  '--disable-background-networking',
  '--disable-component-update',
  // The browser refuses to start as root inside its sandbox; everybody else keeps it.
  ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
];

/** Starts the installed browser, which ends with its pipe and so with this process. */
export function runBrowser(switches: string[], program = findBrowser()): Browser {
  const child = spawn(program, [...COMMON_SWITCHES, ...switches], {
    stdio: ['ignore', 'ignore', process.env.TORVEL_BROWSER_LOG ? 'inherit' : 'ignore', 'pipe', 'pipe'],
  });
  // Whoever speaks with it learns from the closed pipe that it could not start.
  child.on('error', () => {});
  return {
    process: child,
    tools: connectDevTools(child.stdio[3] as Writable, child.stdio[4] as Readable),
  };
}

/** A till has no tabs, no translation bar and no background service of a browser vendor. */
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
  // A till that was minimised or covered goes on counting, probing and printing.
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  '--disable-features=BackForwardCache,Translate,CalculateNativeWinOcclusion,msSmartScreenProtection',
  // Old tills have graphics drivers that leave the window blank.
  '--disable-gpu',
  '--disable-gpu-compositing',
];

/** What a browser would offer over the till's page: translations, saved passwords, filled-in fields. */
const PREFERENCES = {
  translate: { enabled: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  browser: { enable_spellchecking: false },
};

function prepareProfile(profile: string): void {
  try {
    // Earlier versions let the keys of card terminals into the browser's usual cache.
    rmSync(join(profile, 'Default', 'Cache'), { recursive: true, force: true });
  } catch {
    // A browser that is only just closing may still hold it: the next start is early enough.
  }
  const file = join(profile, 'Default', 'Preferences');
  if (existsSync(file)) return;
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, JSON.stringify(PREFERENCES));
}

/**
 * Full screen without the browser's words on how to leave it. Edge takes the same switch for a guest's session, and
 * would forget at each start what the pages have stored; there the words stand for some seconds.
 */
export function fullScreenSwitch(program: string): string {
  return /edge/i.test(basename(program)) ? '--start-fullscreen' : '--kiosk';
}

/** Starts the browser with one window, full-screen and bare, that shows `page`. */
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

/** By the mark that a running browser leaves in its profile. Only Windows takes it away when the browser is killed. */
export function isProfileInUse(profile: string): boolean {
  if (process.platform === 'win32') return existsSync(join(profile, 'lockfile'));
  try {
    const [pid] = readlinkSync(join(profile, 'SingletonLock')).split('-').slice(-1);
    return process.kill(Number(pid), 0);
  } catch {
    return false;
  }
}
