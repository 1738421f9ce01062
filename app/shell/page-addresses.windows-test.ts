/*
 * Checks how `fileAddress` spells Windows paths; `pathToFileURL` treats backslashes as separators
 * only on Windows, so the test needs that system.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { fileAddress } from './page-addresses.ts';

test('a local page has the same address as in the browser, with a small or a capital drive letter', () => {
  for (const path of ['c:\\Касса 1\\pin.html', 'C:\\Касса 1\\pin.html']) {
    assert.equal(fileAddress(path), 'file:///C:/%D0%9A%D0%B0%D1%81%D1%81%D0%B0%201/pin.html');
  }
});
