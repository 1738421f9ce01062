/*
 * Checks `openFile` against the real Windows shell. A missing file must give an error text, and a
 * batch file must really run, which it proves by creating a second file.
 */
import assert from 'node:assert/strict';
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { openFile } from './open-file.ts';

test("Windows runs the file that it gets, and reports a file that it can't open", async () => {
  const folder = mkdtempSync(join(tmpdir(), 'till-open-'));
  const [program, trace] = [join(folder, 'Torvel Қазына.bat'), join(folder, 'ran')];
  assert.match(await openFile(join(folder, 'missing.exe'), {}), /^Windows не открыла установщик/);

  writeFileSync(program, `@echo 1 > "${trace}"\r\n`);
  assert.equal(await openFile(program, {}), '');
  // The shell may answer before the batch file has run, so the trace gets up to 200 rounds of 100
  // ms to appear.
  for (let waited = 0; waited < 20_000 && !existsSync(trace); waited += 100) await wait(100);
  assert.ok(existsSync(trace));
  rmSync(folder, { recursive: true, maxRetries: 10, retryDelay: 200 });
});
