/** The right column of the scanner window: the newest scan in full, and a short list of the last ones. */
import { byId, makeElement } from '../../../../lib/elements.ts';
import { setText } from '../../../lib/dom.ts';
import { showStateLine } from '../../../lib/state-line.ts';
import { type ScanReport, scanSource, scanVerdicts } from './report.ts';

const MAX_HISTORY = 5;
/** A longer code, such as a marking code, is shown in smaller letters. */
const LONG_CODE = 24;

const TEST_STATES = {
  idle: ['Начать проверку', '', 'neutral'],
  armed: ['Жду скан...', 'Отсканируйте любой штрихкод — товар в чек НЕ попадёт.', 'prompt'],
  done: ['Проверить ещё раз', 'Скан принят.', 'success'],
} as const;

/** The newest report comes first. */
export const scanReports: ScanReport[] = [];
let isTestArmed = false;

/**
 * The test, which the button "Начать проверку" starts, only adds texts for the cashier. In this window every
 * scan gets a report, even without the test.
 */
export function setTestState(step: keyof typeof TEST_STATES): void {
  const [buttonText, text, tone] = TEST_STATES[step];
  isTestArmed = step === 'armed';
  setText('shwTestBtn', buttonText);
  showStateLine('shwTestState', text, tone);
}

export function addReport(report: ScanReport): void {
  scanReports.unshift(report);
  scanReports.splice(MAX_HISTORY);
  renderHistory();
  if (isTestArmed) setTestState('done');
}

export function clearScannerHwHistory(): void {
  scanReports.length = 0;
  renderHistory();
}

export function renderHistory(): void {
  const [newest] = scanReports;
  const placeholder = makeElement('p', { className: 'device-note' }, 'Отчёт появится после первого скана');
  byId('shwReport').replaceChildren(...(newest ? fullReport(newest) : [placeholder]));
  byId('shwHistory').replaceChildren(...(newest ? scanReports.map(shortReport) : ['Пока пусто']));
}

const factRow = (label: string, value: string, className = '') =>
  makeElement('p', { className }, makeElement('span', {}, label), makeElement('b', {}, value));

function shortReport({ at, code, cable, ms, enter }: ScanReport): HTMLElement {
  const way = cable ? 'COM' : `${ms} мс${enter ? ' ⏎' : ''}`;
  return factRow(new Date(at).toTimeString().slice(0, 8), `${code} · ${way}`);
}

function fullReport(report: ScanReport): HTMLElement[] {
  const { code, cable } = report;
  const facts = [factRow('Длина', `${code.length} симв.`), factRow('Путь', scanSource(report))];
  if (cable?.port) facts.push(factRow('Порт', `${cable.port} @ ${cable.baud}`));
  if (!cable) {
    facts.push(
      factRow('Время передачи', `${report.ms} мс`),
      factRow('На символ', `${report.perChar} мс (макс. пауза ${report.maxGap} мс)`),
      factRow('Суффикс Enter', report.enter ? 'есть' : 'нет'),
      factRow('Повторы (repeat)', String(report.repeats)),
      factRow('Фокус окна', report.focus ? 'был' : 'НЕ было'),
    );
  }
  const lines = scanVerdicts(report).map(({ good, text }) => {
    const line = makeElement('p', { className: 'state-line' }, text);
    line.dataset.tone = good ? 'success' : 'warning';
    return line;
  });
  return [
    factRow('Код', code, `shw-code${code.length > LONG_CODE ? ' long' : ''}`),
    makeElement('div', { className: 'shw-facts' }, ...facts),
    ...lines,
  ];
}
