import { JobState } from '../../../app/printing/cups/ipp.ts';

/** The state of the printer and its queue, as the till sees it. */
export interface PrinterCondition {
  /** The name on the counter's page. */
  name: string;
  /**
   * If it is set, jobs stay in the queue in this state. The till reports a stopped job within seconds, but
   * other states only after the full time for which it watches the queue.
   */
  heldJobState?: number;
  jobMessage?: string;
  /** The value of the printer's attribute `printer-state-reasons`. */
  reason?: string;
  /** The address to which the queue prints. */
  uri?: string;
  /** The address at which the printer is connected now. Null if it is not connected. */
  plugged?: string | null;
  remote?: true;
  noDefault?: true;
  /** The computer has no printer at all. */
  removed?: true;
  refuses?: 'printing' | 'showing-jobs' | 'deleting';
  /** What goes wrong when a till prints over the network. */
  networkFault?: 'dead' | 'slow' | 'closes-early' | 'never-hangs-up';
}

export const PRINTER_URI = 'usb://Torvel/Practice?serial=1';

const { pending, held, processing, stopped } = JobState;

export const troubles = {
  none: { name: 'Исправен' },
  'paper-out': { name: 'Кончилась бумага', heldJobState: stopped, reason: 'media-empty-error' },
  'paper-jam': {
    name: 'Замялась бумага',
    heldJobState: stopped,
    reason: 'media-jam-error',
    jobMessage: 'Замятие бумаги',
  },
  'door-open': {
    name: 'Открыта крышка',
    heldJobState: stopped,
    reason: 'door-open-error',
    jobMessage: 'Крышка открыта',
  },
  error: {
    name: 'Ошибка драйвера',
    heldJobState: stopped,
    reason: 'other-error',
    jobMessage: 'Сбой драйвера',
  },
  'switched-off': { name: 'Выключен', heldJobState: stopped, reason: 'offline-report', networkFault: 'dead' },
  unplugged: { name: 'Выдернут из порта', heldJobState: stopped, plugged: null },
  'other-port': {
    name: 'Воткнут в другой порт',
    heldJobState: stopped,
    plugged: 'usb://Torvel/Practice?serial=2',
  },
  stuck: { name: 'Очередь зависла', heldJobState: processing },
  undeletable: { name: 'Очередь зависла и не очищается', heldJobState: processing, refuses: 'deleting' },
  paused: { name: 'Очередь приостановлена', heldJobState: pending, reason: 'paused' },
  'work-offline': { name: 'Включено «Работать автономно»', heldJobState: held, reason: 'hold-new-jobs' },
  virtual: { name: 'Печатает в файл', heldJobState: stopped, uri: 'cups-pdf:/' },
  locked: { name: 'Нет доступа к очереди', heldJobState: pending, refuses: 'showing-jobs' },
  refusing: { name: 'Не принимает задания', refuses: 'printing' },
  network: { name: 'Подключён по сети', uri: 'socket://192.0.2.10', plugged: null },
  shared: { name: 'Стоит у другого компьютера', uri: 'ipp://office/printers/receipts', remote: true },
  'no-default': { name: 'Не назначен принтером по умолчанию', noDefault: true },
  removed: { name: 'Удалён из системы', removed: true },
  slow: { name: 'По сети: печатает медленно', networkFault: 'slow' },
  'closes-early': { name: 'По сети: обрывает связь посреди чека', networkFault: 'closes-early' },
  'never-hangs-up': { name: 'По сети: печатает и не отвечает', networkFault: 'never-hangs-up' },
} satisfies Record<string, PrinterCondition>;

export type Trouble = keyof typeof troubles;
