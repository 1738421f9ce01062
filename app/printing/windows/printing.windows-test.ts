import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { after, before, describe, test } from 'node:test';
import { RAW_JOB_TITLE } from '../helper/spooler.ts';
import { createPrintHelper } from '../print-helper.ts';
import { HELPER_PROGRAM } from '../printing.ts';
import { USB_PRINTERS_KEY } from './ports.ts';
import { createWindowsPrintSystem } from './print-system.ts';
import { type JobInfo, waitingJobs } from './queue-records.ts';
import { createWindowsSpooler, JOB_INFO_1 } from './spooler.ts';
import { addTestQueue, isWine } from './test-queue.ts';
import { readRecords, winspool, withPrinter } from './winspool.ts';

describe('a print queue of Windows', { skip: !isWine }, () => {
  const helper = createPrintHelper();
  helper.init({ exePath: HELPER_PROGRAM, runner: process.execPath });
  const system = createWindowsPrintSystem();
  const timeLimit = () => AbortSignal.timeout(60_000);
  let queue: ReturnType<typeof addTestQueue>;

  before(() => {
    queue = addTestQueue(`Чек "80" & ${Date.now()}`);
  });
  after(() => queue.remove());

  test('the helper lists the queue, and only those USB ports that have a printer', async (t) => {
    const reg = (...args: string[]) => assert.equal(spawnSync('reg', [...args, '/f']).status, 0);
    t.after(() => reg('delete', `HKLM\\${USB_PRINTERS_KEY}`));
    for (const [number, linked] of [
      ['1', '0'],
      ['2', '1'],
    ] as const) {
      const key = `HKLM\\${USB_PRINTERS_KEY}\\##?#USB#VID_0483&PID_5743#${number}`;
      reg('add', key, '/v', 'DeviceInstance', '/d', `USB\\VID_0483&PID_5743\\${number}`);
      reg('add', `${key}\\#\\Device Parameters`, '/v', 'Port Number', '/t', 'REG_DWORD', '/d', number);
      reg('add', `${key}\\#\\Control`, '/v', 'Linked', '/t', 'REG_DWORD', '/d', linked);
    }

    const { data, error } = await helper.list(60_000, { ids: true });
    assert.equal(error, undefined);
    assert.equal(data?.default, queue.name);
    const { port, driver, details, virtual, jobs } = data.printers.find(({ name }) => name === queue.name)!;
    assert.deepEqual([port, driver, details, virtual, jobs], [queue.port, 'Tape', true, true, 0]);
    assert.deepEqual(data.usb, [{ port: 'USB002', hwid: 'USB\\VID_0483&PID_5743\\2', pnp: '', asked: 1 }]);
  });

  test('every byte that the helper sends arrives unchanged', async () => {
    const bytes = Buffer.from(Array.from({ length: 70_000 }, (_, at) => at % 256));
    const sent = await helper.send('', bytes, 60_000);
    assert.ok(sent.success && sent.job > 0 && sent.printer === queue.name, JSON.stringify(sent));
    assert.ok(queue.output().equals(bytes));
  });

  // Wine can't list jobs. But it describes a single job in the same structure, so the
  // test asks for it by its number.
  test('a queue and a job in it are read correctly', async () => {
    const getJob = winspool.func(
      'int __stdcall GetJobW(void *printer, uint32 job, uint32 level, void *info, uint32 size, _Out_ uint32 *needed)',
    );
    const spooler = createWindowsSpooler();
    assert.equal((await spooler.queue(queue.name)).port, queue.port);
    const next = (await spooler.send(queue.name, Buffer.of(1), async () => {})) + 1;
    await spooler.send(queue.name, Buffer.of(1), async () => {
      const jobs = withPrinter(queue.name, (printer) =>
        readRecords<JobInfo>('NO_JOB', JOB_INFO_1, (list, size, needed) =>
          getJob(printer, next, 1, list, size, needed),
        ),
      );
      assert.deepEqual(
        waitingJobs(jobs).map(({ id, doc }) => [id, doc]),
        [[next, RAW_JOB_TITLE]],
      );
    });
  });

  test('printing to a queue that does not exist fails before anything is written', async () => {
    const sent = await helper.send('Нет такого', Buffer.of(1), 60_000);
    assert.match(sent.success ? '' : sent.error, /^ERR:OPEN_FAILED win32=1801: /);
    assert.equal((await helper.watch('Нет такого')).fate, 'open_failed');
    await assert.rejects(system.resolution('Нет такого', timeLimit()));
  });

  test('the driver prints a picture dot by dot, on a page as long as the picture', async () => {
    assert.ok(
      (await system.listPrinters(timeLimit())).some(
        ({ name, isDefault }) => name === queue.name && isDefault,
      ),
    );
    assert.equal(await system.resolution('', timeLimit()), 180);

    // The picture is 150 mm long, but the driver's own page only 100 mm.
    const picture = { width: 568, height: 1063, dpi: 180, rows: new Uint8Array(71 * 1063) };
    for (let row = 0; row < 1063; row++) picture.rows.fill(0xf0, row * 71 + 8, row * 71 + 63);
    await system.printPicture({ printer: queue.name, title: 'Чек', copies: 2, picture }, timeLimit());
    const postScript = queue.output().toString('latin1');
    assert.equal(postScript.match(/^%%Page: /gm)?.length, 2);
    assert.match(postScript, /^%%BoundingBox: 0 0 227 42\d/m);
    assert.match(postScript, /^568 1063 scale/m);
  });
});
