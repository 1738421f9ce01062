/*
 * Checks which printer is chosen for a requested name, and follows a silent print from the page's
 * request through the shell to the answer, the queue watch and the support events. The real
 * handlers run against a test host whose shell, focus and queue watch are fakes, so nothing is
 * printed. The tests share one printer list, in which two names differ only in case and the
 * display name of a third matches both if case is ignored.
 */
import { expect, test, vi } from 'vitest';
import type { Shell, ShellWindow } from '../shell/shell.ts';
import { createTestHost } from '../test-host.ts';
import { printStarted } from './print-report.ts';
import { pickPrinter } from './printer-pick.ts';
import { addSilentPrintRequests } from './silent-print.ts';

const printers = [
  { name: 'Чековый', displayName: 'У кассы', isDefault: false, status: 0 },
  { name: 'ЧЕКОВЫЙ', displayName: '', isDefault: false, status: 0 },
  { name: 'Laser', displayName: 'чековый', isDefault: true, status: 0 },
];

// Spaces around the name are ignored, and an exact name wins over one that differs in case.
// Without an exact name the first loose match counts, so "чековый" gives "Чековый" although the
// display name of Laser is spelled exactly so.
test.each([
  [undefined, printers, '', 'default'],
  [' ЧЕКОВЫЙ ', printers, 'ЧЕКОВЫЙ', 'exact'],
  ['чековый', printers, 'Чековый', 'normalized'],
  ['у КАССЫ', printers, 'Чековый', 'normalized'],
  ['XP-58', printers, 'Laser', 'not_found_default'],
  ['XP-58', printers.slice(0, 2), '', 'not_found_os_default'],
  ['XP-58', [{ name: '' }], 'XP-58', 'unchecked'],
])('the right printer is chosen for the name %j', (requested, known, name, reason) => {
  expect(pickPrinter(requested, known)).toMatchObject({
    name,
    reason,
    fallback: reason.startsWith('not_found'),
  });
});

function setUpSilentPrint() {
  const { host, handlers, pushed } = createTestHost();
  const shell = {
    listPrinters: vi.fn(async () => printers),
    printDocument: vi.fn<Shell['printDocument']>(async () => {}),
  };
  // This promise never settles, so a handler that waited for the queue watch would hang the test.
  const watchQueue = vi.fn(() => new Promise<void>(() => {}));
  const focus = { refocusMainWindow: vi.fn(), heal: vi.fn(async () => ({ skipped: 'already_focused' })) };
  Object.assign(host, { shell: shell as Partial<Shell>, focus });
  host.window.current = () => ({ isFocused: () => true }) as ShellWindow;
  addSilentPrintRequests(host, watchQueue);
  const events = () => pushed('pos-debug-event').map(({ details }) => details);
  return { host, print: handlers['print-receipt'], shell, watchQueue, focus, events };
}

test('an ordinary print is watched, returns the focus, and sends no event to support', async () => {
  const { host, print, watchQueue, focus, events } = setUpSilentPrint();
  const before = Date.now();
  expect(await print({ html: 'Чек', printerName: 'у кассы' })).toStrictEqual({ success: true });
  expect(watchQueue).toHaveBeenCalledWith(
    'receipt',
    'Чековый',
    0,
    expect.toSatisfy((since) => since >= before),
  );
  expect(focus.refocusMainWindow).toHaveBeenCalled();
  // A 300 ms timer starts the healing, so it comes after the answer and has to be awaited.
  await vi.waitFor(() => expect(focus.heal).toHaveBeenCalledWith('print'), 5000);
  // A print on a busy machine may really be slow, and that event is allowed here.
  expect(events().filter(({ slow }) => !slow)).toEqual([]);
  expect(host.state.printingSince).toBe(0);
});

test('the page and support learn that another printer was used or that printing failed', async () => {
  const { print, shell, watchQueue, events } = setUpSilentPrint();
  const request = { html: 'Чек', printerName: ' XP-58', paperWidth: 58 };
  expect(await print(request)).toEqual({ success: true, fallback_from: ' XP-58', printed_on: 'Laser' });
  // An error without text makes the handler use its own message.
  shell.printDocument.mockRejectedValueOnce(new Error(''));
  expect(await print(request)).toEqual({ success: false, error: 'Ошибка печати', fallback_from: ' XP-58' });
  expect(await print(undefined as never)).toMatchObject({ success: false });

  // Of the three requests, only the first was accepted by the queue.
  expect(watchQueue).toHaveBeenCalledTimes(1);
  expect(events()).toMatchObject([
    { success: true, reason: 'printer_not_found', printed_on: 'Laser', paper: 58, main_focused: true },
    { success: false, reason: 'Ошибка печати', printed_on: 'Laser' },
    { success: false, printer: '', paper: 80 },
  ]);
});

test("if the list of printers can't be read, the system gets the requested name unchecked", async () => {
  const { print, shell } = setUpSilentPrint();
  shell.listPrinters.mockRejectedValue(new Error('Служба печати не отвечает'));
  expect(await print({ html: 'Чек', printerName: 'XP-58', paperWidth: 0 })).toEqual({ success: true });
  // The job carries its printer as a promise, so it is awaited before the comparison.
  const [job] = shell.printDocument.mock.lastCall!;
  expect({ ...job, printer: await job.printer }).toEqual({
    html: 'Чек',
    printer: 'XP-58',
    paperWidth: 80,
    copies: 1,
  });
});

test.each([
  [3000, false, []],
  [3001, false, [{ slow: true, focus_lost: false, ms: 3001, reason: '' }]],
  [50, true, [{ slow: false, focus_lost: true }]],
])('support learns of a slow print or a lost focus: %i ms, focus lost: %s', (ms, lostFocus, told) => {
  const { host, events } = setUpSilentPrint();
  // The clock gives 0 at the start and `ms` at the finish. Exactly 3000 ms is not yet slow.
  const times = [0, ms];
  const timing = printStarted(host, () => times.shift()!);
  host.state.printLostFocus = lostFocus;
  timing.finished({ kind: 'receipt', printer: '', paper: 80 });
  expect(events()).toMatchObject(told);
});
