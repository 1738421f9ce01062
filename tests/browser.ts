import { existsSync } from 'node:fs';
import { type Browser, chromium } from 'playwright-core';
import { findBrowser } from '../app/shell/browser.ts';

/** A browser without a window, for the tests of single pages. */
export function launchBrowser(): Promise<Browser> {
  const whole = findBrowser();
  // The same engine without tabs and bars, where it is installed: it opens a page in a third of the time.
  const bare = `${whole}-headless-shell`;
  return chromium.launch({ executablePath: existsSync(bare) ? bare : whole, args: ['--disable-gpu'] });
}
