/** The right column: the newest scan in full, and the few before it. */
import { byId, make } from '../../../../lib/elements.ts';
import { setText } from '../../../lib/dom.ts';
import { setState } from '../../../lib/state-line.ts';
import { type ScanReport, sourceOf, verdicts } from './report.ts';

const MAX_HISTORY = 5;
/** A marking code needs smaller figures. */
const LONG_CODE = 24;

const TEST = {
  idle: ['Начать проверку', '', 'neutral'],
  armed: ['Жду скан...', 'Отсканируйте любой штрихкод — товар в чек НЕ попадёт.', 'prompt'],
  done: ['Проверить ещё раз', 'Скан принят.', 'success'],
} as const;

/** The newest first. */
export const reports: ScanReport[] = [];
let isArmed = false;

/** Only words change: scans are examined whether or not a test was asked for. */
export function showTest(step: keyof typeof TEST): void {
  const [key, text, tone] = TEST[step];
  isArmed = step === 'armed';
  setText('shwTestBtn', key);
  setState('shwTestState', text, tone);
}

export function pushReport(report: ScanReport): void {
  reports.unshift(report);
  reports.splice(MAX_HISTORY);
  renderHistory();
  if (isArmed) showTest('done');
}

export function clearScannerHwHistory(): void {
  reports.length = 0;
  renderHistory();
}

export function renderHistory(): void {
  const [newest] = reports;
  const placeholder = make('p', { className: 'device-note' }, 'Отчёт появится после первого скана');
  byId('shwReport').replaceChildren(...(newest ? inFull(newest) : [placeholder]));
  byId('shwHistory').replaceChildren(...(newest ? reports.map(inShort) : ['Пока пусто']));
}

const fact = (label: string, value: string, className = '') =>
  make('p', { className }, make('span', {}, label), make('b', {}, value));

function inShort({ at, code, cable, ms, enter }: ScanReport): HTMLElement {
  const way = cable ? 'COM' : `${ms} мс${enter ? ' ⏎' : ''}`;
  return fact(new Date(at).toTimeString().slice(0, 8), `${code} · ${way}`);
}

function inFull(report: ScanReport): HTMLElement[] {
  const { code, cable } = report;
  const facts = [fact('Длина', `${code.length} симв.`), fact('Путь', sourceOf(report))];
  if (cable?.port) facts.push(fact('Порт', `${cable.port} @ ${cable.baud}`));
  if (!cable) {
    facts.push(
      fact('Время передачи', `${report.ms} мс`),
      fact('На символ', `${report.perChar} мс (макс. пауза ${report.maxGap} мс)`),
      fact('Суффикс Enter', report.enter ? 'есть' : 'нет'),
      fact('Повторы (repeat)', String(report.repeats)),
      fact('Фокус окна', report.focus ? 'был' : 'НЕ было'),
    );
  }
  const lines = verdicts(report).map(({ good, text }) => {
    const line = make('p', { className: 'state-line' }, text);
    line.dataset.tone = good ? 'success' : 'warning';
    return line;
  });
  return [
    fact('Код', code, `shw-code${code.length > LONG_CODE ? ' long' : ''}`),
    make('div', { className: 'shw-facts' }, ...facts),
    ...lines,
  ];
}
