/*
 * Feeds handmade censuses and queue problems to the functions that judge a printer, word the
 * cashier's message and shorten the support report. They are called directly with plain data, so
 * no page or host is needed. `printer` builds a healthy queue on which a case changes a few
 * fields, and `census` wraps such queues into a host's answer. Texts are mostly compared in part,
 * so the wording around the checked words may change.
 */
import { expect, test } from 'vitest';
import type { CensusPrinter, PrinterCensus, QueueProblem } from '../../../../../printing/records.ts';
import { censusDetails } from './census-details.ts';
import { printQueueProblemText } from './queue-problem.ts';
import { printerVerdict } from './verdict.ts';

/**
 * The defaults are a real USB printer with an empty queue and nothing wrong, so the fields in
 * `more` alone cause the verdict of a case.
 */
const printer = (more: Partial<CensusPrinter> = {}): CensusPrinter => ({
  name: 'POS',
  port: 'USB001',
  driver: 'POS-58',
  default: false,
  virtual: false,
  details: true,
  usb_present: true,
  work_offline: false,
  status: [],
  jobs: 0,
  oldest_job_sec: 0,
  job_list: [],
  ...more,
});
/**
 * No ports are listed here; a test that needs a USB device adds `usb` itself.
 */
const census = (...printers: CensusPrinter[]): PrinterCensus => ({
  ok: true,
  v: '1',
  printers,
  usb: [],
  lpt: [],
});

// Several rows have two causes and fix which one is named: virtual goes before an absent device,
// and an absent device before working offline. A job of 60 seconds is still fine, but one of 61 is
// stuck. The age is shown in the largest fitting unit: 3600 seconds as 1 hour, 90 000 as 1 day. Of
// three states only the two that stop printing are told, and a port name of 30 letters is cut to
// 22.
test.each<[Partial<CensusPrinter>, string, string]>([
  [{ virtual: true, usb_present: false }, 'bad virtual', 'виртуальный принтер'],
  [{ details: false, status: ['error'] }, 'ok network', 'другого компьютера'],
  [{ usb_present: false, work_offline: true }, 'bad port_absent', 'Проверьте кабель'],
  [{ usb_present: false, port: 'USB PORT:' }, 'ok ok', 'Очередь в порядке: порт USB PORT:, очередь пуста'],
  [{ work_offline: true, status: ['offline'] }, 'bad work_offline', 'Работать автономно'],
  [{ status: ['door_open', 'warming_up', 'paper_out'] }, 'bad status', '«POS»: открыта крышка, нет бумаги'],
  [{ status: ['printing'], jobs: 2, oldest_job_sec: 60 }, 'ok ok', 'подключён к USB001, в очереди 2 шт.'],
  [{ jobs: 7, oldest_job_sec: 61 }, 'warn stuck_jobs', '(7 шт., самое старое — 1 мин.)'],
  [{ jobs: 1, oldest_job_sec: 3600 }, 'warn stuck_jobs', '— 1 ч)'],
  [{ jobs: 1, oldest_job_sec: 90_000 }, 'warn stuck_jobs', '— 1 дн.)'],
  [{ usb_present: null, port: 'ip_10.0.0.7_1' }, 'ok ok', 'принтер по сети (10.0.0.7),'],
  [{ usb_present: null, port: 'wsd-1' }, 'ok ok', 'принтер по сети (WSD)'],
  [{ usb_present: null, port: 'p'.repeat(30) }, 'ok ok', `порт ${'p'.repeat(22)}…,`],
])('a printer with %o is "%s"', (state, verdict, words) => {
  // The chosen name has spaces and small letters on purpose: it must still find the queue `POS`.
  const { level, code, text } = printerVerdict(census(printer(state)), ' pos ');
  expect(`${level} ${code}`).toBe(verdict);
  expect(text).toContain(words);
});

test('the shown state is the one of the printer that would really print the receipt', () => {
  // The default queue points to a port with nothing connected, while the second one works. The
  // census lists no USB ports, so the hint about USB002 can only come from the second queue.
  const twoPrinters = census(
    printer({ default: true, usb_present: false }),
    printer({ name: 'Новый', port: 'USB002' }),
  );
  expect(printerVerdict(twoPrinters, 'XP').text).toBe(
    'Принтера «XP» на этой кассе нет — чек уйдёт на «POS». Очередь «POS» смотрит в порт USB001, а к нему ничего не ' +
      'подключено. Принтер сейчас на USB002 — выберите очередь «Новый»',
  );
  expect(printerVerdict(twoPrinters, '').text).toMatch(
    /^Принтер не выбран — чек уйдёт на принтер Windows по умолчанию «POS»\. /,
  );
  // Without a default printer there is nothing to fall back on, so the target is null. The code
  // tells whether no printer was chosen or the chosen one is missing.
  expect(printerVerdict(census(printer()), '')).toMatchObject({
    level: 'bad',
    code: 'no_printer',
    target: null,
  });
  expect(printerVerdict(census(printer()), 'XP')).toMatchObject({ code: 'selected_not_found', target: null });
});

// Most rows leave out the printer, which the text then calls the default one. A wait of 400 ms and
// a single job are not mentioned, while 24 600 ms reads as 25 seconds and three jobs are counted.
// An empty name in `usb_ports` gives no hint about another port.
test.each<[Partial<QueueProblem>, string]>([
  [
    { kind: 'test', cause: 'paused', printer: 'POS' },
    'Тестовая страница не вышла: очередь принтера «POS» приостановлена',
  ],
  [
    { cause: 'port_absent', usb_ports: [''] },
    'порт ?, а к нему ничего не подключено — проверьте кабель и питание. Доп.',
  ],
  [{ cause: 'port_absent', usb_ports: ['USB2', 'USB3'] }, 'подключено (принтер сейчас на USB2, USB3). Доп.'],
  [
    { cause: 'open_failed', message: 'Нет доступа' },
    'Windows не открыла принтер «по умолчанию» (Нет доступа)',
  ],
  [
    { kind: 'escpos', ms: 400, jobs_in_queue: 1 },
    'Чек не вышел: задание висит в очереди «по умолчанию». Проверьте',
  ],
  [
    { cause: 'stuck', ms: 24_600, jobs_in_queue: 3 },
    'задание 25 с висит в очереди «по умолчанию», заданий в очереди: 3.',
  ],
])('if a paper stays in the queue with %o, the cashier is told why', (problem, words) => {
  expect(printQueueProblemText(problem)).toContain(words);
});

test('a report about many printers stays small, and keeps the real printers', () => {
  // The virtual printers stand before the real one and have long names, so the report must both
  // reorder and shorten the list.
  const filePrinters = Array.from({ length: 40 }, () =>
    printer({ name: 'Ф'.repeat(99), driver: 'd'.repeat(99), virtual: true }),
  );
  // The port and the ids are in small letters, while the printer has `USB001`: the match must
  // ignore case, and the ids must come out in capitals.
  const usb = [{ port: 'usb001', hwid: 'USB\\vid_04b8&pid_0e15', pnp: 'Чековый', mdl: 'T-20', asked: 1 }];
  const details = censusDetails({}, { ...census(...filePrinters, printer()), usb }, 'POS', {
    mode: {},
    direct: {},
  });
  expect(JSON.stringify(details).length).toBeLessThanOrEqual(3600);
  expect(details).toMatchObject({ verdict: 'ok', usb_ids: 'usb001=04B8:0E15' });
  expect(details.printers[0]).toMatchObject({ n: 'POS', vid: '04B8:0E15', m: 'T-20', usb: 1, virt: 0 });
  // The limit must not be met by dropping nearly all printers.
  expect(details.printers.length).toBeGreaterThan(5);
});
