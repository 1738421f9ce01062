/**
 * Turns the lines of a paper into an HTML page. The page is as wide as the
 * paper roll and as long as its text.
 */
import type { PaperLine } from './blocks.ts';
import { _receiptQrSrc } from './qr.ts';

const RECEIPT_FONT_FAMILY = "'WKReceiptMono', 'Courier New', monospace";

export interface Tape {
  /** In millimetres. The width includes the empty edges `left` and `right`. */
  width: number;
  left: number;
  right: number;
  /** The CSS that defines the receipt font. */
  fontFace: string;
}

/** The title and style of one kind of paper. `paper-layouts.ts` has them all. */
export interface PaperLayout {
  title: string;
  style: string;
  /** The number of empty lines at the end. They move the text past the edge where the paper is torn off. */
  feed: number;
}

export function page(lines: PaperLine[], { title, style, feed }: PaperLayout, tape: Tape): string {
  let isBoxOpen = false;
  const body = lines.map((line) => {
    if (line.t !== 'sep' || line.ch !== '=') return lineHtml(line);
    // Heavy separators come in pairs. Each pair makes a box around an important sum.
    isBoxOpen = !isBoxOpen;
    return isBoxOpen ? '<div class="box">' : '</div>';
  });
  return documentHtml(title, style, body.join('') + '<br>'.repeat(feed), tape);
}

export function documentHtml(title: string, style: string, body: string, tape: Tape): string {
  // These settings come from the server, so only numbers from them may get into the style.
  const [width, left, right] = [tape.width, tape.left, tape.right].map((mm) => `${Number(mm) || 0}mm`);
  // Normal text is not bold, because at 203 dots per inch the holes in small bold letters fill up.
  // `geometricPrecision` keeps the exact width of the letters. If it was rounded to the screen's pixels, a
  // full line would be too short or too long for the paper.
  const commonStyle = `${tape.fontFace}
@page { size: ${width} auto; margin: 0; }
body { box-sizing: border-box; width: ${width}; margin: 0; padding: 0 ${right} 0 ${left}; color: #000;
  font: 400 13px/1.35 ${RECEIPT_FONT_FAMILY}; overflow-wrap: anywhere; text-rendering: geometricPrecision; }
p { margin: 0; }
hr { margin: 5px 0; border: 0; border-top: 1px dashed #000; }
.row { display: flex; flex-wrap: wrap; column-gap: 4px; }
.row > :last-child { margin-left: auto; text-align: right; }
.center { text-align: center; text-wrap: balance; }
.right { text-align: right; }
.bold { font-weight: 700; }
.qr { display: block; width: 100px; height: 100px; margin: 8px auto; image-rendering: pixelated; }`;
  const head = `<meta charset="utf-8"><title>${escapeText(title)}</title><style>${commonStyle}${style}</style>`;
  return `<!doctype html><html lang="ru"><head>${head}</head><body>${body}</body></html>`;
}

export function lineHtml(line: PaperLine): string {
  switch (line.t) {
    case 'text':
      return `<p class="${joinClasses(line.align, line.bold && 'bold', line.as)}">${lineTextHtml(line.v, line.as)}</p>\n`;
    case 'row': {
      const parts = `<span>${lineTextHtml(line.l)}</span> <span>${lineTextHtml(line.r)}</span>`;
      return `<p class="${joinClasses('row', line.bold && 'bold', line.as)}">${parts}</p>\n`;
    }
    case 'sep':
      return '<hr>\n';
    case 'qr':
      return `<img class="qr" alt="" src="${escapeText(_receiptQrSrc(line.v))}">\n`;
    default:
      return '';
  }
}

const joinClasses = (...names: unknown[]) => names.filter(Boolean).join(' ');

/** Removes the spaces at the start, because the page indents lines by CSS. The caption of a field is bold. */
function lineTextHtml(given: string, role?: PaperLine['as']): string {
  const safe = escapeText(given.replace(/^ +/, ''));
  return role === 'field' || role === 'address' ? safe.replace(/^[^:]*:/, '<b>$&</b>') : safe;
}

/** Makes text safe between HTML tags and inside a quoted attribute. */
export function escapeText(given: unknown): string {
  return String(given ?? '')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;');
}
