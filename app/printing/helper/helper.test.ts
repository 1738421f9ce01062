/** Tests the commands of the print helper on the queue of the practice printer. */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createPrinter } from '../../../practice-shop/counter/printer/printer.ts';
import type { Trouble } from '../../../practice-shop/counter/printer/troubles.ts';
import { createTestHost } from '../../test-host.ts';
import { createCupsSpooler } from '../cups/spooler.ts';
import { createPrintHelper } from '../print-helper.ts';
import { HELPER_PROGRAM } from '../printing.ts';
import { addQueueRequests } from '../queue-requests.ts';
import { queueCause } from '../queue-watch.ts';
import { takeCensus } from './census.ts';
import type { Job, Spooler } from './spooler.ts';
import { watchJobs } from './watch-jobs.ts';

let printer: Awaited<ReturnType<typeof createPrinter>>;
let spooler: Spooler;
// Each test gets its own printer, so a trouble or a waiting job can't reach the next test.
beforeEach(async () => {
  printer = await createPrinter();
  spooler = createCupsSpooler(printer.address);
});
// Returns the promise of `close`, so that Vitest waits until the printer is closed.
afterEach(() => {
  vi.unstubAllEnvs();
  return printer.close();
});

const queueOneByte = () => spooler.send(printer.name, Buffer.of(1), async () => {});
const everyJobRequest = () => ({ queue: '', job: 0, ms: 25_000, since: Date.now() });

/**
 * `sleep` moves the time forward at once, so a watch of 25 seconds takes hardly any real time.
 */
function createFakeClock() {
  let now = 0;
  return {
    now: () => now,
    async sleep(ms: number) {
      now += ms;
    },
  };
}

// Each row holds the trouble, the cause that `queueCause` must find, and facts that the answer
// must contain. Only the listed facts are compared, so an empty object leaves the check to `ok`
// and the cause. The stuck job is reported with the whole 25,000 ms of the request, but missing
// paper already with 3000.
test.each<[Trouble, string, object]>([
  ['paper-out', 'paper_out', { ms: 3000, port: 'USB001', usb_present: true, is_default: true }],
  ['paper-jam', 'error', { printer_status: ['paper_jam'], job_status_text: 'Замятие бумаги' }],
  ['switched-off', 'offline', {}],
  ['unplugged', 'port_absent', { usb: [] }],
  ['other-port', 'port_absent', { port: 'USB001', usb: [{ port: 'USB002' }] }],
  ['stuck', 'stuck', { ms: 25_000, jobs_in_queue: 1 }],
  ['paused', 'paused', {}],
  ['work-offline', 'work_offline', {}],
  ['virtual', 'virtual', {}],
  ['locked', 'open_failed', { message: 'Отказано в доступе' }],
  ['no-default', 'no_printer', {}],
])('a printer with the trouble %s is reported as %s', async (trouble, cause, facts) => {
  printer.misbehave(trouble);
  // Make the request before queueing the byte, so that the job is not older than `since`.
  const wanted = everyJobRequest();
  await queueOneByte();
  const answer = await watchJobs(spooler, wanted, createFakeClock());
  expect(answer).toMatchObject({ ok: false, ...facts });
  expect(queueCause(answer)).toBe(cause);
});

// Each function gives the waiting jobs at a moment of the fake clock. In the second row, the job
// is in order up to 2500 ms, has an error until just before 5000, and is then gone. In the third,
// the number changes every 2000 ms: 0 at the start, 1 at 2000, 2 at 4000. So the queue is never
// empty, yet no single job stays long.
test.each<[string, (ms: number) => Partial<Job>[]]>([
  ['an old job that hangs', () => [{ queuedAt: Date.now() - 60_000 }]],
  ['an error for a moment', (ms) => (ms < 5000 ? [{ status: ms > 2500 ? ['error'] : [] }] : [])],
  ['one receipt after the other', (ms) => [{ id: Math.floor(ms / 2000) }]],
])('%s is not reported as a problem', async (_, jobsAt) => {
  const clock = createFakeClock();
  // The queueing time lies a minute ahead, because `since` is read only afterwards and the job
  // must still count as newer. The first row overrides it with a time a minute back.
  const recentJob = { id: 1, doc: '', status: [], statusText: '', queuedAt: Date.now() + 60_000 };
  spooler.jobs = async () => jobsAt(clock.now()).map((job) => ({ ...recentJob, ...job }));
  expect(await watchJobs(spooler, everyJobRequest(), clock)).toEqual({ ok: true, fate: 'done' });
});

test.each<[Trouble, object]>([
  ['none', { default: true, details: true, virtual: false, usb_present: true, status: [], jobs: 0 }],
  ['door-open', { status: ['door_open'] }],
  ['refusing', { status: ['not_available'] }],
  ['network', { port: '192.0.2.10', usb_present: null }],
  ['shared', { details: false }],
  ['locked', { jobs: 0 }],
])('the list of printers describes a printer with the trouble %s', async (trouble, entry) => {
  printer.misbehave(trouble);
  // The array must match in length too, so exactly one printer is expected. The locked printer
  // still appears, with 0 jobs, because `takeCensus` catches the error from reading them.
  expect((await takeCensus(spooler, false)).printers).toMatchObject([entry]);
});

test('printers are asked for their device ids only while no job is waiting', async () => {
  expect((await takeCensus(spooler, true)).usb).toMatchObject([{ asked: 1, mfg: 'Torvel', cmd: 'ESC/POS' }]);
  printer.misbehave('stuck');
  await queueOneByte();
  // The job that is now waiting makes `takeCensus` pass false to `usbPorts`, although device ids
  // were requested.
  expect((await takeCensus(spooler, true)).usb).toMatchObject([{ asked: 0 }]);
});

test('the helper sends bytes unchanged, counts waiting jobs, and deletes only old ones', async () => {
  // The helper runs as a process of its own and can't use the `spooler` of this test. It gets the
  // practice printer's setting through the environment, so set this before the first command.
  vi.stubEnv('TORVEL_CUPS', printer.env?.TORVEL_CUPS);
  const { host, handlers, pushed } = createTestHost();
  const helper = createPrintHelper();
  helper.init({ exePath: HELPER_PROGRAM, runner: process.execPath, anyPlatform: true });
  addQueueRequests(host, helper);

  // Set before the first job, so that the first purge below fails on it.
  printer.misbehave('undeletable');
  // The pattern runs through all 256 byte values again and again, so a changed encoding or line
  // end would show.
  const bytes = Buffer.from(Array.from({ length: 70_000 }, (_, at) => at % 256));
  expect(await helper.send('', bytes)).toEqual({ success: true, job: 1, printer: printer.name });
  expect(bytes.equals(printer.waiting[0]!.document)).toBe(true);
  expect(await helper.send('XP-58', bytes)).toMatchObject({ error: 'ERR:OPEN_FAILED: Такого принтера нет' });
  // Makes the job ten minutes older without waiting. The census may then report up to 100 seconds
  // more, which leaves time for a slow computer.
  printer.waiting[0]!.queuedAt -= 600_000;
  expect(await handlers['printer:census']()).toMatchObject({
    data: { printers: [{ jobs: 1, oldest_job_sec: expect.toSatisfy((age) => age >= 600 && age < 700) }] },
    helper: { helperAvailable: true, helperVersion: '1.0' },
  });

  expect(await handlers['printer:purge']()).toMatchObject({
    success: false,
    failed: 1,
    error: 'Отказано в доступе',
  });
  expect(pushed('pos-debug-event')).toMatchObject([{ details: { kind: 'purge', failed: 1 } }]);
  printer.misbehave('stuck');
  await queueOneByte();
  // Job 1 can be deleted now that the trouble has changed. Job 2 was queued a moment ago, so it is
  // skipped and stays in the queue.
  expect(await handlers['printer:purge']()).toEqual({ success: true, deleted: 1, failed: 0, skipped: 1 });
  expect(printer.waiting).toMatchObject([{ id: 2 }]);
}, 60_000);
