import { existsSync } from 'node:fs';
import { type Browser, chromium } from 'playwright-core';
import { findBrowser } from '../app/shell/browser.ts';

/** Starts a browser without a window, for tests of single pages. */
export function launchBrowser(): Promise<Browser> {
  const fullBrowser = findBrowser();
  // The headless version is the same engine without tabs and toolbars. It opens a page in a third
  // of the time.
  const headlessShell = `${fullBrowser}-headless-shell`;
  return chromium.launch({
    executablePath: existsSync(headlessShell) ? headlessShell : fullBrowser,
    args: ['--disable-gpu'],
  });
}
