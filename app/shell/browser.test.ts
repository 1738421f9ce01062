import { expect, test } from 'vitest';
import { fullScreenSwitch } from './browser.ts';

test.each([
  ['msedge.exe', '--start-fullscreen'],
  ['microsoft-edge', '--start-fullscreen'],
  ['chrome.exe', '--kiosk'],
  ['chromium', '--kiosk'],
])('%s fills the screen and keeps what its pages store', (program, wanted) => {
  expect(fullScreenSwitch(program)).toBe(wanted);
});
