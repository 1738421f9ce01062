/*
 * Turns the printer's present state into one string of HTML. Papers come from the tape, the
 * waiting count and trouble from the queue, and the paper width and drawer from the body. Nothing
 * is kept between calls, and the controls only carry a `data-act` name for a handler elsewhere.
 */
import { escapeHtml } from '../../http.ts';
import type { TapeWidth } from './print-head.ts';
import type { PrintQueue } from './queue.ts';
import type { Tape } from './tape.ts';
import { troubles } from './troubles.ts';

const SHOWN_PAPERS = 30;

export interface PrinterBody {
  /** The width for ESC/POS, in millimetres. A page from a driver has its own width. */
  tapeWidth: TapeWidth;
  drawerPulses: number;
  isDrawerOpen: boolean;
}

export function printerView(
  { papers }: Tape,
  queue: PrintQueue,
  body: PrinterBody,
  { host, port }: { host: string; port: number },
): string {
  // `slice` copies, so `reverse` leaves the tape's own array in order. With 32 papers, indexes 31
  // down to 2 are shown. A paper without `isCut` counts as cut.
  const pictures = papers
    .slice(-SHOWN_PAPERS)
    .reverse()
    .map(
      ({ id, title, width, height, isCut }) =>
        `<img src="/counter/printer/${id}.png" alt="${escapeHtml(title)}" width="${width}" height="${height}"${isCut === false ? ' class="uncut"' : ''}>`,
    );
  const troubleOptions = Object.entries(troubles).map(
    ([trouble, { name }]) =>
      `<option value="${trouble}"${trouble === queue.trouble() ? ' selected' : ''}>${name}</option>`,
  );
  // An empty queue gives 0 here, which `filter(Boolean)` drops together with its comma.
  const statusTexts = [
    `Принтер, ${host}:${port}`,
    queue.waiting.length && `в очереди ${queue.waiting.length}`,
  ];
  const drawerButton = body.isDrawerOpen
    ? '<button type="button" class="key drawer" data-act="close-drawer">Ящик открыт — закрыть</button>'
    : '';
  return `<div class="tape">${pictures.join('') || '<p>Здесь выйдет чек</p>'}</div>
<div class="printer">
<b>${statusTexts.filter(Boolean).join(', ')}</b>
<button type="button" class="key" data-act="tear-off">Оторвать</button>
<select data-act="trouble" aria-label="Состояние принтера" class="${queue.trouble() === 'none' ? '' : 'troubled'}">${troubleOptions.join('')}</select>
<button type="button" class="key" data-act="change-tape" title="Сменить ленту">${body.tapeWidth} мм</button>
${drawerButton}
</div>`;
}
