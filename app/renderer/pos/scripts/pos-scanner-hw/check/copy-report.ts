/** Copies a text about the last scans, which the cashier can send to support. */
import { makeElement } from '../../../../lib/elements.ts';
import { isDesktop } from '../../../lib/context.ts';
import { showToast } from '../../pos-core/index.ts';
import { scannerSettings } from '../state.ts';
import { agoText, loadStats, scanCountsText } from '../stats.ts';
import { scanReports } from './history.ts';
import { type ScanReport, scanSource, scanVerdicts } from './report.ts';

/**
 * Works without scans too: the text then has only the lines about mode, last scan and till.
 */
export async function copyScannerHwReport(): Promise<void> {
  const stats = loadStats();
  const mode =
    scannerSettings.mode === 'serial'
      ? `прямой COM ${scannerSettings.port} @ ${scannerSettings.baud}`
      : 'клавиатура (ловушка)';
  const lines = [
    'Torvel — отчёт по сканеру',
    `Режим: ${mode}`,
    `Последний скан: ${agoText(stats.last_at)}, сегодня принято ${scanCountsText(stats)}`,
    `Касса: ${isDesktop() ? 'приложение' : 'браузер'}, ${navigator.userAgent}`,
    '',
    ...scanReports.flatMap(reportLines),
  ];
  // The toast depends on the result of the copying, so success is shown only when one of the two
  // ways of copying has reported it.
  if (await copyToClipboard(lines.join('\n'))) showToast('Отчёт скопирован — можно отправить в поддержку');
  else showToast('Не удалось скопировать', 'error');
}

/**
 * One heading line for the scan, then one indented line for each verdict, with "+" for a good one
 * and "!" for a warning. For a serial scan the figures about keys are left out, since they would
 * all be 0 and "нет".
 */
function reportLines(report: ScanReport): string[] {
  const { at, code, cable, ms, perChar, enter, repeats, focus } = report;
  const keys = ` | ${ms} мс, ${perChar} мс/симв, Enter: ${enter ? 'да' : 'нет'}, repeat: ${repeats}, фокус: ${focus ? 'был' : 'нет'}`;
  return [
    `— ${new Date(at).toLocaleTimeString()} | ${code} | ${scanSource(report)}${cable ? '' : keys}`,
    ...scanVerdicts(report).map(({ good, text }) => `   ${good ? '+' : '!'} ${text}`),
  ];
}

async function copyToClipboard(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    // The clipboard is not available on a page that was loaded over plain HTTP.
    const area = makeElement('textarea', { value: text });
    // Invisible, but still rendered, because text in an element with `display: none` can't be
    // selected. The fixed position keeps the page layout and scrolling as they are.
    area.style.cssText = 'position: fixed; top: 0; opacity: 0';
    document.body.append(area);
    area.select();
    // Copies the current selection, so the field must already be in the document and selected. A
    // refusal comes back as false and leads to the error toast.
    const isCopied = document.execCommand('copy');
    area.remove();
    return isCopied;
  }
}
