/** The probe sheet's letters through the driver, so that the two strips can be laid side by side. */
import { FONT_SAMPLES, rulerLines } from '../../../../../printing/escpos/probe-sheet.ts';
import { documentHtml, escapeText } from '../../../../../receipts/html.ts';
import { currentTape } from '../../../lib/papers.ts';
import { _printHtmlDocument } from '../roads.ts';
import { escposSetStatus, shownWidth } from './block.ts';

const STYLE = '.small { font-size: 12px; } .exact { white-space: pre; } body { overflow: hidden; }';

const line = (look: string, text: string) => `<p class="${look}">${escapeText(text)}</p>`;
const exact = (...texts: string[]) => texts.map((text) => line('exact', text));

export function escposPrintLegacySample(): void {
  const width = shownWidth();
  const rule = '-'.repeat(32);
  const body = [
    line('center bold', 'СТАРЫЙ РЕЖИМ (HTML)'),
    line('center small', 'образец для сравнения'),
    ...exact(rule, ...FONT_SAMPLES, 'БАРЛЫҒЫ/ИТОГО      12 345,00', 'Нақт./Наличные     13 000,00'),
    line('small', '1.535 дана/шт х 270,00'),
    ...exact(rule, ...rulerLines(40)),
    '<br>'.repeat(3),
  ];
  _printHtmlDocument(
    documentHtml('Образец (старый режим)', STYLE, body.join(''), { ...currentTape(), width }),
    width,
  );
  escposSetStatus('Образец старым путём отправлен — сравни ленты рядом');
}
