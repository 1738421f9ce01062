/*
 * Tests direct printing from the bridge request down to the bytes that arrive, over the print
 * queue, the network, files and a serial cable. Before each test a practice printer and an empty
 * temporary folder are made, and `setUpDirectPrint` connects a real print helper and raw sender to
 * a test host. The queue watcher and the telemetry are replaced by spies. The failure tests look
 * closely at `written`: it is absent if no byte was sent, and true if paper may have come out.
 */
import { once } from 'node:events';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { createCable, hasCables } from '../../../practice-shop/counter/cable.ts';
import { createPrinter } from '../../../practice-shop/counter/printer/printer.ts';
import type { BlockDoc } from '../../receipts/blocks.ts';
import { createTestHost } from '../../test-host.ts';
import { createPrintHelper } from '../print-helper.ts';
import { HELPER_PROGRAM } from '../printing.ts';
import { addDirectPrintRequests } from './direct-print.ts';
import { createRawPrint } from './raw-print.ts';

let printer: Awaited<ReturnType<typeof createPrinter>>;
let folder: string;

beforeEach(async () => {
  printer = await createPrinter();
  folder = mkdtempSync(join(tmpdir(), 'direct-'));
  // Lets the code under test find this test's printer. It must be set before a test sends
  // anything, and `afterEach` takes it back.
  vi.stubEnv('TORVEL_CUPS', printer.env!.TORVEL_CUPS);
});
afterEach(async () => {
  await printer.close();
  rmSync(folder, { recursive: true });
  vi.unstubAllEnvs();
});

/**
 * Tests with a printer that hangs pass a short `limitMs`, so that they needn't wait for the usual
 * limit.
 */
function setUpDirectPrint(limitMs?: number) {
  const { host, handlers } = createTestHost();
  const helper = createPrintHelper();
  // The helper program is run by the same Node.js executable that runs the tests.
  helper.init({ exePath: HELPER_PROGRAM, runner: process.execPath, anyPlatform: true });
  const raw = createRawPrint(helper, join(folder, 'prints'), limitMs);
  const watch = vi.fn(async () => {});
  addDirectPrintRequests(host, raw, watch);
  return {
    handlers,
    raw,
    watch,
    trackedEvents: vi.spyOn(host.telemetry, 'trackDebugEvent').mockReturnValue(),
  };
}

/**
 * Covers both kinds of replaced letters: «Қ» and «қ» are printed as similar Russian letters, and
 * the quotation marks become question marks. The paper shows `Кант ?Ак?`.
 */
const doc: BlockDoc = [{ t: 'text', v: 'Қант «Ақ»' }];
/**
 * This must be a function, because `printer` is empty when the file loads and is replaced before
 * each test.
 */
const networkTarget = () => ({ transport: 'tcp', ...printer.network });
/**
 * Contains every possible byte once, so a transport that drops or changes control bytes is
 * noticed.
 */
const allByteValues = Uint8Array.from({ length: 256 }, (_, at) => at);

test('a job in the print queue is watched, a job over the network is not, and both are printed', async () => {
  const { handlers, watch, trackedEvents } = setUpDirectPrint();
  const queued = await handlers['escpos:print-doc']({
    doc,
    printerName: printer.name,
    cut: true,
    drawer: true,
  });
  expect(queued).toMatchObject({ success: true, job: 1, missing: ['«', '»'], translit: ['Қ', 'қ'] });
  expect(await printer.paper(1)).toMatchObject({ text: ['Кант ?Ак?'], isCut: true });
  expect(await handlers['escpos:probe'](networkTarget())).toMatchObject({
    success: true,
    job: 0,
    missing: [],
  });
  expect((await printer.paper(2)).text![0]).toBe('RAW OK');
  expect(await handlers['escpos:codepage-dump']({ ...networkTarget(), from: 7, to: 7 })).toMatchObject({
    success: true,
  });
  // The range 7 to 7 prints a single table. Its first row is the label `80:` and then the bytes 80
  // to 8F (hex), each followed by a space. In code page 866 these are the letters А to П.
  expect((await printer.paper(3)).text).toContain('80:А Б В Г Д Е Ж З И Й К Л М Н О П ');
  // Three jobs were printed, but only the first went through the queue, so there is one call. The
  // third argument is the job number from the answer.
  expect(watch.mock.calls).toEqual([['escpos', printer.name, 1, 0]]);
  expect([trackedEvents.mock.calls, printer.body.drawerPulses]).toEqual([[], 1]);
});

test('bytes that the page has made itself are watched in the print queue too', async () => {
  const { handlers, watch } = setUpDirectPrint();
  // The second queue does not exist, so sending to it fails, and a failed job is not watched. The
  // network job has no queue to watch.
  for (const target of [{ printerName: printer.name }, { printerName: 'XP-58' }, networkTarget()])
    await handlers['escpos:raw']({ base64: btoa('1\n'), ...target });
  expect(watch.mock.calls).toEqual([['escpos', printer.name, 1, 0]]);
});

// Each row has a target and the error it must give. The targets lack an address, name a device
// that can't be reached, have a port above 65535, or name an unknown transport.
test.each([
  [{}, 'Не выбран принтер: имя очереди Windows пустое'],
  [{ printerName: 'XP-58' }, expect.stringMatching(/^ERR:/)],
  [{ transport: 'tcp' }, 'Не задан адрес сетевого принтера'],
  [{ transport: 'tcp', host: '127.0.0.1', port: 1 }, expect.stringMatching(/^Сеть: .*ECONNREFUSED/)],
  [{ transport: 'tcp', host: '127.0.0.1', port: 70000 }, expect.stringContaining('70000')],
  [{ transport: 'serial' }, 'Не задан COM-порт'],
  [{ transport: 'serial', path: 'COM99' }, expect.stringMatching(/^COM-порт COM99: /)],
  [{ transport: 'file' }, 'Не задан путь файла'],
  [{ transport: 'pigeon' }, 'Неизвестный транспорт: pigeon'],
])(
  'printing to %j fails before the first byte is sent, and the failure is reported',
  async (target, error) => {
    const { handlers, trackedEvents } = setUpDirectPrint();
    const answer = await handlers['escpos:print-doc']({ doc, paperWidth: 58, ...target });
    expect(answer).toMatchObject({ success: false, error });
    // Without `written` the page can tell that no paper came out.
    expect(answer.written).toBeUndefined();
    expect(trackedEvents.mock.calls).toMatchObject([
      ['pos.print.result', { kind: 'escpos', success: false, paper: 58 }],
    ]);
    // The status repeats the error of the last job. `lastOkAt` is null because this sender has not
    // printed anything yet.
    expect((await handlers['escpos:status']()).status).toMatchObject({ lastError: error, lastOkAt: null });
  },
);

test('a request without a valid document or without bytes is refused', async () => {
  const { handlers, trackedEvents } = setUpDirectPrint();
  // The invalid document makes the request throw, and the handler logs that. The spy keeps this
  // one expected message out of the test output.
  vi.spyOn(console, 'error').mockReturnValueOnce();
  expect((await handlers['escpos:print-doc']({ doc: 'чек' as never, ...networkTarget() })).success).toBe(
    false,
  );
  expect(await handlers['escpos:raw'](networkTarget())).toEqual({ success: false, error: 'Пустой поток' });
  // There is one event for two refused requests, because an empty `escpos:raw` is answered without
  // a report. With no printer name in the request, the event carries the port.
  expect(trackedEvents.mock.calls).toMatchObject([
    ['pos.print.result', { printer: `${printer.network.port}`, paper: null }],
  ]);
  expect(printer.firstBytes).toEqual([]);
});

// The limit of 20 seconds is long enough that the first failure must come from the closed
// connection. In the second case the limit of one second itself has to end the job.
test.each([
  ['closes-early', 20_000, /^Сеть: /],
  ['never-hangs-up', 1000, /^Сетевой принтер 127.0.0.1:\d+ не отвечает$/],
] as const)(
  'if a network printer %s, the answer says that the paper may be printed',
  async (trouble, limitMs, error) => {
    printer.misbehave(trouble);
    const answer = await setUpDirectPrint(limitMs).handlers['escpos:print-doc']({ doc, ...networkTarget() });
    expect(answer).toMatchObject({ success: false, written: true, error: expect.stringMatching(error) });
    // The paper does arrive although the answer was a failure, which is why `written` must be
    // true.
    await printer.paper(1);
  },
);

test('a job ends in time even if the printer never stops sending data', async () => {
  // With `allowHalfOpen` the server keeps its side open after the till has finished. It sends a
  // byte every 20 ms, so a limit that starts again with incoming data would never run out.
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    const talk = setInterval(() => socket.write('\x14'), 20);
    // Writing to a connection that the till has dropped raises an error, which would end the test
    // run if nobody listened for it.
    socket.on('error', () => {}).on('close', () => clearInterval(talk));
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void server.close());
  const target = { transport: 'tcp', host: '127.0.0.1', port: (server.address() as AddressInfo).port };
  expect(await setUpDirectPrint(500).raw.send(allByteValues, target)).toMatchObject({
    success: false,
    written: true,
  });
});

test('a job fails while the printer is off; without paper the printer keeps the job', async () => {
  const printDoc = () => setUpDirectPrint().handlers['escpos:print-doc']({ doc, ...networkTarget() });
  printer.misbehave('switched-off');
  expect(await printDoc()).not.toMatchObject({ success: true });
  printer.misbehave('paper-out');
  // A printer without paper still accepts the bytes, so the job succeeds while no paper exists
  // yet. The paper comes out after `behave()`.
  expect([(await printDoc()).success, printer.papers.length]).toEqual([true, 0]);
  printer.behave();
  await printer.paper(1);
});

test('a page can write files only in the folder "prints"', async () => {
  const { raw } = setUpDirectPrint();
  const outside = join(folder, 'config.json');
  writeFileSync(outside, 'kept');
  // Six paths end up as four files. The first three all become `config.json` in the folder
  // "prints", `..` becomes `_..`, the device name `NUL.bin` gets an underscore in front, and the
  // colon in `a:b` is replaced by one.
  for (const path of [outside, '../config.json', '..\\config.json', '..', 'C:\\NUL.bin', 'a:b']) {
    expect(await raw.send(allByteValues, { transport: 'file', path })).toMatchObject({
      success: true,
      bytes: 256,
    });
  }
  // The file held 256 bytes before. Afterwards it holds a single byte, so a new job replaces the
  // old content and does not add to it.
  await raw.send(Uint8Array.of(1), { transport: 'file', path: 'config.json' });
  // The path of an ordinary file is refused as a serial port, so this transport can't change the
  // file outside either.
  expect((await raw.send(allByteValues, { transport: 'serial', path: outside })).success).toBe(false);
  expect(readFileSync(outside, 'utf8')).toBe('kept');
  expect(readdirSync(join(folder, 'prints')).sort()).toEqual(['_..', '_NUL.bin', 'a_b', 'config.json']);
  expect([...readFileSync(join(folder, 'prints', 'config.json'))]).toEqual([1]);
});

test.runIf(hasCables)('every byte of several jobs arrives unchanged over a serial cable', async () => {
  const receivedBytes: number[] = [];
  const cable = createCable((bytes) => receivedBytes.push(...bytes));
  onTestFinished(cable.close);
  const { raw } = setUpDirectPrint();
  const target = { transport: 'serial', path: cable.path };
  expect((await raw.send(allByteValues, target)).success).toBe(true);
  await expect.poll(() => receivedBytes.length).toBe(256);
  cable.unplug();
  expect(await raw.send(allByteValues, { ...target, baudRate: 1 })).not.toHaveProperty('written');
  cable.plugIn();
  expect((await raw.send(allByteValues, target)).success).toBe(true);
  // Exactly two copies arrive. The job sent while the cable was unplugged left nothing behind that
  // could come out later.
  await expect.poll(() => receivedBytes).toEqual([...allByteValues, ...allByteValues]);

  // Send the next receipts while the adapter still holds the last bytes of the
  // first one. No byte may get lost.
  receivedBytes.length = 0;
  cable.stall();
  const picture = new Uint8Array(7000);
  // The three jobs start without waiting for each other, so the sender itself must keep their
  // bytes in order on the one port.
  const answers = [0, 1, 2].map(() => raw.send(picture, target));
  // This answer arrives while the cable is still stalled. Success over a serial cable therefore
  // means that the bytes were handed over, not that the printer has them.
  await answers[0];
  setTimeout(cable.flow, 50);
  expect((await Promise.all(answers)).map(({ success }) => success)).toEqual([true, true, true]);
  await expect.poll(() => receivedBytes.length).toBe(3 * picture.length);
});

test.runIf(hasCables).each([1200, 9600, 115_200])(
  'at %i baud the next job waits as long as a full adapter needs to send its bytes',
  async (baudRate) => {
    const cable = createCable();
    onTestFinished(cable.close);
    // `setImmediate` is left out of the list and stays real. The test needs it below to let real
    // input and output go on while the clock stands still.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
    onTestFinished(() => void vi.useRealTimers());
    await setUpDirectPrint().raw.send(allByteValues, { transport: 'serial', path: cable.path, baudRate });
    await new Promise(setImmediate);
    const end = Date.now();
    // Jumps to the moment when the next waiting timer fires. The faked `Date` moves along, so the
    // difference is the length of the pause.
    vi.advanceTimersToNextTimer();
    // Counts ten bits for a byte and 1000 ms for a second. At 9600 baud a pause of 600 ms would
    // give 576 bytes, which is inside the range checked below.
    const bytes = ((Date.now() - end) * baudRate) / 10_000;
    expect(bytes).toBeGreaterThan(500);
    expect(bytes).toBeLessThan(1000);
  },
);

test.runIf(hasCables).each(['stall', 'unplug'] as const)(
  'a serial job ends in time after a %s in the middle',
  async (what) => {
    // The trouble starts when the first bytes arrive, so the job is already under way. At ten bits
    // for a byte, 300,000 bytes need 0.75 seconds at this speed, so the transfer alone would not
    // use up the limit of one second.
    const cable = createCable(() => cable[what]());
    onTestFinished(cable.close);
    const answer = await setUpDirectPrint(1000).raw.send(new Uint8Array(300_000), {
      transport: 'serial',
      path: cable.path,
      baudRate: 4_000_000,
    });
    expect(answer).toMatchObject({
      success: false,
      written: true,
      error: expect.stringMatching(/^COM-порт /),
    });
  },
);
