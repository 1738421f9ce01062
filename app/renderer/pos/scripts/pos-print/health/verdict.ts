/** Decides whether a receipt can be printed, by what the system knows about its printers. */
import type { CensusPrinter, PrinterCensus } from '../../../../../printing/records.ts';

export interface Verdict {
  level: 'ok' | 'warn' | 'bad';
  /**
   * Every verdict made here has a code. An empty one is used by the health line for "state
   * unknown".
   */
  code: string;
  text: string;
  /** The selected printer, otherwise the default one. Null if neither exists. */
  target: CensusPrinter | null;
}

type Judgement = [Verdict['level'], code: string, text: string];

/**
 * A job of exactly 60 seconds is still fresh, because the comparison is strict.
 */
const OLD_JOB_SEC = 60;

const statusWords = new Map([
  ['paused', 'очередь приостановлена'],
  ['error', 'ошибка'],
  ['paper_jam', 'замята бумага'],
  ['paper_out', 'нет бумаги'],
  ['offline', 'принтер не в сети'],
  ['not_available', 'недоступен'],
  ['user_intervention', 'требует вмешательства'],
  ['door_open', 'открыта крышка'],
  ['pending_deletion', 'удаляется'],
]);

/**
 * Finds the printer that a receipt would go to, then judges that printer. A missing selection does
 * not make the level worse by itself: the judgement of the default printer stands, and its text
 * gets a sentence saying where the receipt goes.
 */
export function printerVerdict(census: PrinterCensus, selected: string): Verdict {
  const printers = census.printers ?? [];
  const selectedPrinter = _phFind(printers, selected);
  const target = selectedPrinter ?? printers.find((printer) => printer.default) ?? null;
  if (!target) {
    const [code, text] = selected
      ? ['selected_not_found', `Принтера «${selected}» на этой кассе нет, и принтера по умолчанию тоже`]
      : ['no_printer', 'Принтер не выбран, и принтера по умолчанию в Windows нет — чек печатать некуда'];
    return { level: 'bad', code, text, target };
  }
  const otherPrinterText = selected
    ? `Принтера «${selected}» на этой кассе нет — чек уйдёт на «${target.name}». `
    : `Принтер не выбран — чек уйдёт на принтер Windows по умолчанию «${target.name}». `;
  const [level, code, text] = judgePrinter(target, census);
  return { level, code, text: selectedPrinter ? text : otherPrinterText + text, target };
}

/**
 * An exact name wins over one that differs only in case or outer spaces, so two similar names
 * can't be mixed up. An empty name finds nothing, which lets the default printer step in.
 */
function _phFind(printers: CensusPrinter[], name: string): CensusPrinter | undefined {
  if (!name) return undefined;
  const normalizeName = (text: string) => text.trim().toLowerCase();
  return (
    printers.find((one) => one.name === name) ??
    printers.find((one) => normalizeName(one.name) === normalizeName(name))
  );
}

/**
 * The first matching check decides, so the order matters: causes that make printing impossible
 * come before old jobs, which are only a warning. The details must be checked before the port and
 * the status, because a printer of another computer shows its state only there.
 */
function judgePrinter(printer: CensusPrinter, census: PrinterCensus): Judgement {
  const { port, jobs } = printer;
  const name = `«${printer.name}»`;
  if (printer.virtual) {
    return [
      'bad',
      'virtual',
      `${name} — виртуальный принтер: сохраняет в файл, на бумагу не печатает. Выберите чековый принтер`,
    ];
  }
  if (!printer.details)
    return ['ok', 'network', `${name} — принтер другого компьютера: его состояние видно только там`];
  // Some makers use ports of their own, such as "USB PORT:". For such a port, the till can't know whether a
  // printer is connected.
  if (printer.usb_present === false && /^USB\d+$/i.test(port)) {
    // Only an explicit `false` leads here. If the presence is unknown, the checks below go on.
    return [
      'bad',
      'port_absent',
      `Очередь ${name} смотрит в порт ${port}, а к нему ничего не подключено. ${connectedPrinterText(census)}`,
    ];
  }
  if (printer.work_offline) {
    return [
      'bad',
      'work_offline',
      `У ${name} включено «Работать автономно» — снимите галочку в очереди печати Windows (меню «Принтер»)`,
    ];
  }
  // Status codes without a word in the map are dropped. For example, `paused` and `paper_out` give
  // "очередь приостановлена, нет бумаги", while a list of unknown codes alone is no reason for a
  // bad verdict.
  const words = (printer.status ?? []).flatMap((code) => statusWords.get(code) ?? []);
  if (words.length > 0) return ['bad', 'status', `${name}: ${words.join(', ')}`];
  if (jobs > 0 && printer.oldest_job_sec > OLD_JOB_SEC) {
    const old = `В очереди ${name} висит старое задание (${jobs} шт., самое старое — ${_phAge(printer.oldest_job_sec)})`;
    return ['warn', 'stuck_jobs', `${old}. Если чеки выходят, оно не мешает, но очередь лучше очистить`];
  }
  const queue = jobs > 0 ? `в очереди ${jobs} шт.` : 'очередь пуста';
  // For a printer on the network, the system only knows that its queue works.
  const state = printer.usb_present
    ? `Принтер на связи: подключён к ${port}`
    : `Очередь в порядке: ${_phPortLabel(port)}`;
  return ['ok', 'ok', `${state}, ${queue}`];
}

/**
 * Looks for the best advice in three steps: another queue that is already on a connected port,
 * then the bare ports with a device, then the cable. `printers` needs no default here, because the
 * judged printer came from that list.
 */
function connectedPrinterText({ printers, usb = [] }: PrinterCensus): string {
  const connectedPrinter = printers.find((one) => !one.virtual && one.usb_present);
  if (connectedPrinter)
    return `Принтер сейчас на ${connectedPrinter.port} — выберите очередь «${connectedPrinter.name}»`;
  if (usb.length === 0) return 'Проверьте кабель и питание принтера';
  const ports = usb.map(({ port }) => port).join(', ');
  return `Принтер сейчас на ${ports} — в свойствах принтера Windows, вкладка «Порты», отметьте этот порт`;
}

/**
 * Rounds to the nearest unit: 90 seconds give "2 мин.", 5400 give "2 ч" and 172 800 give "2 дн.".
 * The minimum of 1 prevents "0 мин." below 30 seconds.
 */
function _phAge(seconds: number): string {
  if (seconds < 3600) return `${Math.max(1, Math.round(seconds / 60))} мин.`;
  return seconds < 86_400 ? `${Math.round(seconds / 3600)} ч` : `${Math.round(seconds / 86_400)} дн.`;
}

function _phPortLabel(port: string): string {
  if (!port) return 'порт не указан';
  if (/^WSD-/i.test(port)) return 'принтер по сети (WSD)';
  // The pattern has no end anchor, so anything after the four numbers is left out of the label.
  const address = /^(?:IP_)?(\d{1,3}(?:\.\d{1,3}){3})/i.exec(port)?.[1];
  if (address) return `принтер по сети (${address})`;
  // A name of 24 characters stays whole. One of 25 is cut to 22 and an ellipsis.
  return `порт ${port.length > 24 ? `${port.slice(0, 22)}…` : port}`;
}
