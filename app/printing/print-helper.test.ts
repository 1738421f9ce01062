/*
 * Runs the print helper against real child processes. Each test writes a small script that plays
 * the helper program, starts it through `createPrintHelper`, and compares the returned result with
 * the exact text that the cashier or support would see. The scripts answer with `say`, hang, or
 * echo their arguments, so timeouts, exit codes and closing are tried with a live process.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import { createPrintHelper } from './print-helper.ts';

const folder = mkdtempSync(join(tmpdir(), 'till-helper-'));
afterAll(() => rmSync(folder, { recursive: true }));
// Restores the clock even after a failed test, so that faked timers can't stall the next one.
afterEach(() => vi.useRealTimers());

let programCount = 0;
function createHelperFromScript(script: string) {
  const exePath = join(folder, `${programCount++}.cjs`);
  // The extra `\r` makes each line end as on Windows, so the reader must cope with it. The `.cjs`
  // ending lets a script use `require`.
  writeFileSync(exePath, `const say = (line) => console.log(JSON.stringify(line) + '\\r'); ${script}`);
  const helper = createPrintHelper();
  helper.init({ exePath, runner: process.execPath, anyPlatform: true });
  return helper;
}

/**
 * After this line a failure counts as `WRITE_FAILED` or `WRITE_TIMEOUT`, because the printer may
 * have got bytes.
 */
const WRITES = "say({ stage: 'write' });";
const HANGS = 'setInterval(() => {}, 1000);';
/**
 * No script reads its input, so sending must end with an answer although nobody takes these bytes.
 */
const bytes = Buffer.alloc(200_000);

// In the second row neither line is an answer, so the error is `HELPER_EMPTY`. In the third, the
// first `ok: true` doesn't win: what comes later is not strictly `ok: true`, and without an
// `error` the code is `UNKNOWN`.
test.each([
  [`${WRITES} process.exitCode = 1`, 'ERR:WRITE_FAILED Помощник печати завершился без ответа (код 1)'],
  ["console.log('null\\nno JSON')", 'ERR:HELPER_EMPTY Помощник печати завершился без ответа (код 0)'],
  ["say({ ok: true }); say({ ok: 1 }); say({ stage: 'end' })", 'ERR:UNKNOWN'],
  ["say({ error: 'SHORT_WRITE', win32: 5, message: 'Отказано' })", 'ERR:SHORT_WRITE win32=5: Отказано'],
])('sending fails if the helper program does %s', async (does, error) => {
  const helper = createHelperFromScript(does);
  expect(await helper.send('XP-80', bytes)).toEqual({ success: false, error });
  expect(helper.getStatus()).toMatchObject({ lastError: error, lastOkAt: null, running: 0 });
});

test('a helper that hangs is killed, and the error says whether the printer may have got bytes', async () => {
  const silent = createHelperFromScript(HANGS);
  // 600 ms is rounded to 1 s in the text.
  expect((await silent.list(600)).error).toBe('Помощник печати не ответил за 1 с (список принтеров)');
  expect(await silent.send('', bytes, 600)).toMatchObject({
    error: expect.stringMatching(/^ERR:HELPER_TIMEOUT /),
  });

  // Move the clock only after the program has written its line, because it may start slowly.
  const mark = join(folder, 'said');
  const writing = createHelperFromScript(
    `${WRITES} require('fs').writeFileSync(${JSON.stringify(mark)}, ''); ${HANGS}`,
  );
  // `setImmediate` stays real, because the loop below needs it to let real output arrive.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const sent = writing.send('', bytes, 600_000);
  // `rmSync` throws while the file is missing, so this repeats until the script has written it.
  await vi.waitFor(() => rmSync(mark), 15_000);
  // The line may still be in the pipe. Without these turns the timeout could come before it is
  // read, and the error would be `HELPER_TIMEOUT`.
  for (const _turn of [1, 2]) await new Promise(setImmediate);
  vi.advanceTimersByTime(600_000);
  expect(await sent).toMatchObject({
    error: 'ERR:WRITE_TIMEOUT Очередь «по умолчанию» не приняла чек за 600 с',
  });
});

test('closing the helper ends the programs that are still running', async () => {
  const helper = createHelperFromScript(HANGS);
  const runs = Promise.all([helper.send('XP-80', bytes), helper.watch('XP-80')]);
  // Both programs count as running at once, before anything is awaited.
  expect(helper.getStatus().running).toBe(2);
  helper.close();
  expect(await runs).toEqual([
    { success: false, error: 'ERR:HELPER_EMPTY Помощник печати завершился без ответа' },
    { ok: false, fate: 'helper_failed', error: 'Помощник печати ответил непонятно' },
  ]);
});

test("a queue's name is always one argument, and an age is a whole number", async () => {
  // The answer has no `ok`, so `purge` returns the echoed arguments as its error.
  const helper = createHelperFromScript("say({ message: process.argv.slice(2).join('|') })");
  const asked = await Promise.all([
    helper.purge('a b"; $(id) &', 7.9),
    helper.purge('', -5),
    helper.purge('--version', Number.NaN),
  ]);
  expect(asked.map(({ error }) => error)).toEqual([
    'purge|a b"; $(id) &|7',
    'purge||0',
    'purge|--version|20',
  ]);
});

test('the error says that the helper program is missing or does not start', async () => {
  const helper = createPrintHelper();
  expect((await helper.list()).error).toBe('Помощник печати не подключён');
  const exePath = join(folder, 'missing');
  helper.init({ exePath, anyPlatform: true });
  expect(await helper.send('', bytes)).toMatchObject({
    error: `ERR:HELPER_START Помощник печати не найден: ${exePath}`,
  });
  // Now the program's path exists but the runner doesn't, so the failure comes from starting the
  // process.
  helper.init({ exePath: folder, runner: exePath, anyPlatform: true });
  expect((await helper.watch('')).error).toMatch(/^Помощник печати не запустился: /);
});
