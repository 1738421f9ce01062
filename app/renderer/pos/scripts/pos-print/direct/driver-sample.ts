/** Prints the letters of the test sheet through the driver, so that both papers can be compared. */
import { FONT_SAMPLES, rulerLines } from '../../../../../printing/escpos/probe-sheet.ts';
import { documentHtml, escapeText } from '../../../../../receipts/html.ts';
import { currentTape } from '../../../lib/papers.ts';
import { _printHtmlDocument } from '../print-document.ts';
import { escposSetStatus, shownPaperWidth } from './settings-form.ts';

/**
 * `pre` keeps runs of spaces, without which the columns of the sample and the ruler would
 * collapse.
 */
const STYLE = '.small { font-size: 12px; } .exact { white-space: pre; } body { overflow: hidden; }';

/**
 * Only the text is escaped. The class name goes into the markup unchanged, so pass constants
 * there.
 */
const paragraphHtml = (className: string, text: string) => `<p class="${className}">${escapeText(text)}</p>`;
const preformattedHtml = (...texts: string[]) => texts.map((text) => paragraphHtml('exact', text));

/**
 * Goes through _printHtmlDocument and not the desktop bridge, so it has no need of the
 * escposSupported check.
 */
export function escposPrintLegacySample(): void {
  const width = shownPaperWidth();
  const separator = '-'.repeat(32);
  const body = [
    paragraphHtml('center bold', 'СТАРЫЙ РЕЖИМ (HTML)'),
    paragraphHtml('center small', 'образец для сравнения'),
    ...preformattedHtml(
      separator,
      ...FONT_SAMPLES,
      'БАРЛЫҒЫ/ИТОГО      12 345,00',
      'Нақт./Наличные     13 000,00',
    ),
    paragraphHtml('small', '1.535 дана/шт х 270,00'),
    ...preformattedHtml(separator, ...rulerLines(40)),
    '<br>'.repeat(3),
  ];
  // `width` follows the spread, so the width shown in the window replaces that of the current
  // tape. The same value goes to the print call, so page and job agree.
  _printHtmlDocument(
    documentHtml('Образец (старый режим)', STYLE, body.join(''), { ...currentTape(), width }),
    width,
  );
  escposSetStatus('Образец старым путём отправлен — сравни ленты рядом');
}
