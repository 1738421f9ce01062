/*
 * Turns the host's report of a stuck print job into one sentence for the cashier. The sentence
 * starts with what did not come out, a test page or a receipt, and goes on with the cause and
 * often with advice. Each field may be missing, so every text has to read well without it. An
 * empty report gives the general text about a waiting job.
 */
import type { QueueProblem } from '../../../../../printing/records.ts';

const SETTINGS_PLACE = 'Доп. функции → Печать';

/** Tells the cashier why a paper is still in the printer's queue. */
export function printQueueProblemText(problem: Partial<QueueProblem>): string {
  return `${problem.kind === 'test' ? 'Тестовая страница не вышла' : 'Чек не вышел'}: ${reasonText(problem)}`;
}

function reasonText(problem: Partial<QueueProblem>): string {
  const name = `«${problem.printer || 'по умолчанию'}»`;
  const inBrackets = (text?: string) => (text ? ` (${text})` : '');
  switch (problem.cause) {
    case 'virtual':
      return `${name} — виртуальный принтер, на бумагу он не печатает. Выберите чековый принтер: ${SETTINGS_PLACE}`;
    case 'port_absent': {
      // Empty port names are dropped. If no name is left, the advice is to check the cable and the
      // power instead of naming a port.
      const live = (problem.usb_ports ?? []).filter(Boolean).join(', ');
      const advice = live ? ` (принтер сейчас на ${live})` : ' — проверьте кабель и питание';
      return `очередь ${name} смотрит в порт ${problem.port || '?'}, а к нему ничего не подключено${advice}. ${SETTINGS_PLACE}`;
    }
    case 'work_offline':
      return `у принтера ${name} включено «Работать автономно» — снимите галочку в очереди печати Windows`;
    case 'paused':
      return `очередь принтера ${name} приостановлена`;
    case 'paper_out':
      return `в принтере ${name} нет бумаги`;
    case 'offline':
      return `принтер ${name} не в сети — проверьте кабель и питание`;
    case 'no_printer':
      return `принтер не выбран, и принтера по умолчанию в Windows нет. ${SETTINGS_PLACE}`;
    case 'open_failed':
      return `Windows не открыла принтер ${name}${inBrackets(problem.message)}`;
    case 'error':
      return `ошибка в очереди принтера ${name}${inBrackets(problem.job_status_text)}`;
    default: {
      // 42 400 ms becomes "42 с". Anything below 500 ms rounds to 0, and then the time is left
      // out.
      const seconds = Math.round((problem.ms ?? 0) / 1000);
      // The count is shown only from 2 upwards, since a single job is the stuck one itself.
      const others = (problem.jobs_in_queue ?? 0) > 1 ? `, заданий в очереди: ${problem.jobs_in_queue}` : '';
      return `задание ${seconds ? `${seconds} с ` : ''}висит в очереди ${name}${others}. Проверьте принтер`;
    }
  }
}
