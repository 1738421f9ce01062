import { type ChildProcess, spawn } from 'node:child_process';
import { accessSync, constants, existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { delimiter, dirname, join } from 'node:path';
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

/** A till has no tabs, no translation bar and no background service of a browser vendor. */
const SWITCHES = [
  '--remote-debugging-pipe',
  // Full screen without the browser's words on how to leave it.
  '--kiosk',
  '--lang=ru',
  '--no-first-run',
  '--no-default-browser-check',
  '--test-type',
  '--noerrdialogs',
  '--hide-crash-restore-bubble',
  '--disable-background-networking',
  '--disable-component-update',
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
  const file = join(profile, 'Default', 'Preferences');
  if (existsSync(file)) return;
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, JSON.stringify(PREFERENCES));
}

/** Starts the browser with one window, full-screen and bare, that shows `page`. */
export function startBrowser(profile: string, page: string, extra: string[] = []): Browser {
  prepareProfile(profile);
  const switches = [...SWITCHES, `--user-data-dir=${profile}`, `--app=${page}`, ...extra];
  // The browser refuses to start as root inside its sandbox; everybody else keeps it.
  if (process.getuid?.() === 0) switches.push('--no-sandbox');
  if (process.env.TORVEL_DEBUG_PORT) {
    switches.push(`--remote-debugging-port=${process.env.TORVEL_DEBUG_PORT}`);
  }
  const child = spawn(findBrowser(), switches, {
    stdio: ['ignore', 'ignore', process.env.TORVEL_BROWSER_LOG ? 'inherit' : 'ignore', 'pipe', 'pipe'],
  });
  return {
    process: child,
    tools: connectDevTools(child.stdio[3] as Writable, child.stdio[4] as Readable),
  };
}
