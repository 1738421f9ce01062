/** The last scans as a text for support. */
import { make } from '../../../../lib/elements.ts';
import { isDesktop } from '../../../lib/context.ts';
import { showToast } from '../../pos-core/index.ts';
import { settings } from '../state.ts';
import { agoText, countsText, loadStats } from '../stats.ts';
import { reports } from './history.ts';
import { type ScanReport, sourceOf, verdicts } from './report.ts';

/**
 * Gathers the mode, the scan counts and the till's environment first, so that support can read the
 * scans below against them.
 */
export async function copyScannerHwReport(): Promise<void> {
  const stats = loadStats();
  const mode =
    settings.mode === 'serial' ? `прямой COM ${settings.port} @ ${settings.baud}` : 'клавиатура (ловушка)';
  const lines = [
    'Torvel — отчёт по сканеру',
    `Режим: ${mode}`,
    `Последний скан: ${agoText(stats.last_at)}, сегодня принято ${countsText(stats)}`,
    `Касса: ${isDesktop() ? 'приложение' : 'браузер'}, ${navigator.userAgent}`,
    '',
    ...reports.flatMap(linesOf),
  ];
  // Waits for the copying to end, because the browser may refuse it. The cashier must not be told
  // to send a text that was never copied.
  if (await copy(lines.join('\n'))) showToast('Отчёт скопирован — можно отправить в поддержку');
  else showToast('Не удалось скопировать', 'error');
}

/**
 * `keys` is built for every scan, but added only when there is no `cable`: a serial port delivers
 * no key presses to measure.
 */
function linesOf(report: ScanReport): string[] {
  const { at, code, cable, ms, perChar, enter, repeats, focus } = report;
  const keys = ` | ${ms} мс, ${perChar} мс/симв, Enter: ${enter ? 'да' : 'нет'}, repeat: ${repeats}, фокус: ${focus ? 'был' : 'нет'}`;
  return [
    `— ${new Date(at).toLocaleTimeString()} | ${code} | ${sourceOf(report)}${cable ? '' : keys}`,
    ...verdicts(report).map(({ good, text }) => `   ${good ? '+' : '!'} ${text}`),
  ];
}

/**
 * Resolves to whether the text was copied. A rejected or missing clipboard API leads to the second
 * way, through a temporary text field.
 */
async function copy(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    // A page that came over plain http has no clipboard.
    const area = make('textarea', { value: text });
    area.style.cssText = 'position: fixed; top: 0; opacity: 0';
    document.body.append(area);
    // `execCommand` takes no text of its own and copies what is selected, so this must come before
    // it.
    area.select();
    const isCopied = document.execCommand('copy');
    // Removed whether or not the copying worked, so that repeated attempts leave no fields behind
    // in the page.
    area.remove();
    return isCopied;
  }
}
