import { JobState } from '../../../app/printing/cups/ipp.ts';

/** How the printer and its queue look from outside. */
export interface PrinterCondition {
  /** What the counter's page calls it. */
  name: string;
  /** Jobs stay in the queue, in this state. A stopped one is reported within seconds, others after the whole watch. */
  heldJobState?: number;
  jobMessage?: string;
  /** `printer-state-reasons` */
  reason?: string;
  /** Where the queue prints to. */
  uri?: string;
  /** Where the device is now; null when it is nowhere. */
  plugged?: string | null;
  remote?: true;
  noDefault?: true;
  /** The machine has no printer at all. */
  removed?: true;
  refuses?: 'printing' | 'showing-jobs' | 'deleting';
  /** What a till meets that comes over the network. */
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
