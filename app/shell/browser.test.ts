import { homedir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { fullScreenSwitch } from './browser.ts';
import { userDataFolder } from './desktop.ts';

test.each([
  ['msedge.exe', '--start-fullscreen'],
  ['microsoft-edge', '--start-fullscreen'],
  ['chrome.exe', '--kiosk'],
  ['chromium', '--kiosk'],
])('%s starts in full screen and keeps the data that its pages store', (program, wanted) => {
  expect(fullScreenSwitch(program)).toBe(wanted);
});

// In another folder, a new version would find neither its shop nor the unsent sales.
test.each([
  [{ APPDATA: 'roaming', XDG_CONFIG_HOME: 'config' }, join('roaming', 'torvel-till')],
  [{ XDG_CONFIG_HOME: 'config' }, join('config', 'torvel-till')],
  [{}, join(homedir(), '.config', 'torvel-till')],
  [{ APPDATA: 'roaming', TORVEL_USERDATA: 'elsewhere' }, 'elsewhere'],
])('with %j the till keeps its data in the folder that every version uses', (env, folder) => {
  expect(userDataFolder(env)).toBe(folder);
});
