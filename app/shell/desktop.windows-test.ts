import assert from 'node:assert/strict';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { after, test } from 'node:test';
import { findBrowser } from './browser.ts';
import { userDataFolder } from './desktop.ts';

const folder = mkdtempSync(join(tmpdir(), 'Программы (x86) '));
after(() => rmSync(folder, { recursive: true }));

test("the till keeps its data in the Windows user's own folder", () => {
  const env = { APPDATA: 'C:\\Users\\Айгерим\\AppData\\Roaming' };
  assert.equal(userDataFolder(env), 'C:\\Users\\Айгерим\\AppData\\Roaming\\torvel-till');
});

test('the till finds Chrome where Windows installs it, and prefers Edge', () => {
  const env = { 'ProgramFiles(x86)': join(folder, '32'), ProgramFiles: join(folder, '64') };
  for (const program of [
    '64\\Google\\Chrome\\Application\\chrome.exe',
    '32\\Microsoft\\Edge\\Application\\msedge.exe',
  ]) {
    const path = join(folder, program);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, '');
    assert.equal(findBrowser(env), path);
  }
});
