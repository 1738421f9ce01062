/** Lines as a page of their own, as wide as the tape and as long as what they say. */
import type { PaperLine } from './blocks.ts';
import { _receiptQrSrc } from './qr.ts';

const RECEIPT_FONT_FAMILY = "'WKReceiptMono', 'Courier New', monospace";

export interface Tape {
  /** Millimetres; the blank edges lie inside the width. */
  width: number;
  left: number;
  right: number;
  /** The receipt font's face definitions. */
  fontFace: string;
}

/** What a kind of paper adds to its lines; `paper-layouts.ts` has them. */
export interface PaperLayout {
  title: string;
  style: string;
  /** Empty lines that carry the last one past the tear-off edge. */
  feed: number;
}

export function page(lines: PaperLine[], { title, style, feed }: PaperLayout, tape: Tape): string {
  let isBoxOpen = false;
  const body = lines.map((line) => {
    if (line.t !== 'sep' || line.ch !== '=') return lineHtml(line);
    // Heavy rules come in pairs, around the sum that matters.
    isBoxOpen = !isBoxOpen;
    return isBoxOpen ? '<div class="box">' : '</div>';
  });
  return documentHtml(title, style, body.join('') + '<br>'.repeat(feed), tape);
}

export function documentHtml(title: string, style: string, body: string, tape: Tape): string {
  // The settings come from the server: only numbers of them get into the style.
  const [width, left, right] = [tape.width, tape.left, tape.right].map((mm) => `${Number(mm) || 0}mm`);
  // The body is never bold: at 203 dpi the holes of small bold letters fill up. Letters keep their exact
  // width: rounded to the screen's pixels, a full line would fall short of the tape or off it.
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

/** The page indents by style, not by blanks. A field's caption is bold. */
function lineTextHtml(given: string, role?: PaperLine['as']): string {
  const safe = escapeText(given.replace(/^ +/, ''));
  return role === 'field' || role === 'address' ? safe.replace(/^[^:]*:/, '<b>$&</b>') : safe;
}

/** Safe between tags and inside a quoted attribute. */
export function escapeText(given: unknown): string {
  return String(given ?? '')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;');
}
