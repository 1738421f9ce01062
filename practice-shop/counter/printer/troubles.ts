import { JobState } from '../../../app/printing/cups/ipp.ts';

/** How the printer and its queue look from outside. */
export interface Condition {
  /** What the counter's page calls it. */
  name: string;
  /** Jobs stay in the queue, in this state. A stopped one is reported within seconds, others after the whole watch. */
  holds?: number;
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
  line?: 'dead' | 'slow' | 'closes-early' | 'never-hangs-up';
}

export const OWN_PORT = 'usb://Torvel/Practice?serial=1';

const { pending, held, processing, stopped } = JobState;

export const troubles = {
  none: { name: 'Исправен' },
  'paper-out': { name: 'Кончилась бумага', holds: stopped, reason: 'media-empty-error' },
  'paper-jam': {
    name: 'Замялась бумага',
    holds: stopped,
    reason: 'media-jam-error',
    jobMessage: 'Замятие бумаги',
  },
  'door-open': {
    name: 'Открыта крышка',
    holds: stopped,
    reason: 'door-open-error',
    jobMessage: 'Крышка открыта',
  },
  error: { name: 'Ошибка драйвера', holds: stopped, reason: 'other-error', jobMessage: 'Сбой драйвера' },
  'switched-off': { name: 'Выключен', holds: stopped, reason: 'offline-report', line: 'dead' },
  unplugged: { name: 'Выдернут из порта', holds: stopped, plugged: null },
  'other-port': { name: 'Воткнут в другой порт', holds: stopped, plugged: 'usb://Torvel/Practice?serial=2' },
  stuck: { name: 'Очередь зависла', holds: processing },
  undeletable: { name: 'Очередь зависла и не очищается', holds: processing, refuses: 'deleting' },
  paused: { name: 'Очередь приостановлена', holds: pending, reason: 'paused' },
  'work-offline': { name: 'Включено «Работать автономно»', holds: held, reason: 'hold-new-jobs' },
  virtual: { name: 'Печатает в файл', holds: stopped, uri: 'cups-pdf:/' },
  locked: { name: 'Нет доступа к очереди', holds: pending, refuses: 'showing-jobs' },
  refusing: { name: 'Не принимает задания', refuses: 'printing' },
  network: { name: 'Подключён по сети', uri: 'socket://192.0.2.10', plugged: null },
  shared: { name: 'Стоит у другого компьютера', uri: 'ipp://office/printers/receipts', remote: true },
  'no-default': { name: 'Не назначен принтером по умолчанию', noDefault: true },
  removed: { name: 'Удалён из системы', removed: true },
  slow: { name: 'По сети: печатает медленно', line: 'slow' },
  'closes-early': { name: 'По сети: обрывает связь посреди чека', line: 'closes-early' },
  'never-hangs-up': { name: 'По сети: печатает и не отвечает', line: 'never-hangs-up' },
} satisfies Record<string, Condition>;

export type Trouble = keyof typeof troubles;
