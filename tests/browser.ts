import { existsSync } from 'node:fs';
import { type Browser, chromium } from 'playwright-core';
import { findBrowser } from '../app/shell/browser.ts';

/** A browser without a window, for the tests of single pages. */
export function launchBrowser(): Promise<Browser> {
  const fullBrowser = findBrowser();
  // The same engine without tabs and bars, where it is installed: it opens a page in a third of the time.
  const headlessShell = `${fullBrowser}-headless-shell`;
  return chromium.launch({
    executablePath: existsSync(headlessShell) ? headlessShell : fullBrowser,
    args: ['--disable-gpu'],
  });
}
