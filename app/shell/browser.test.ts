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
])('%s fills the screen and keeps what its pages store', (program, wanted) => {
  expect(fullScreenSwitch(program)).toBe(wanted);
});

// Anywhere else, a new version would know neither its shop nor the sales that wait.
test.each([
  [{ APPDATA: 'roaming', XDG_CONFIG_HOME: 'config' }, join('roaming', 'torvel-till')],
  [{ XDG_CONFIG_HOME: 'config' }, join('config', 'torvel-till')],
  [{}, join(homedir(), '.config', 'torvel-till')],
  [{ APPDATA: 'roaming', TORVEL_USERDATA: 'elsewhere' }, 'elsewhere'],
])('with %j the till keeps its data where every version looks for them', (env, folder) => {
  expect(userDataFolder(env)).toBe(folder);
});
