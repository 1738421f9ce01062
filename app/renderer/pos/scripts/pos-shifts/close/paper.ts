/** The close receipt as a document of its own, as wide as the printer's paper. */
import { clock, escapeHtml } from '../../../lib/format.ts';
import type { ShiftCloseSummary } from './summary.ts';

/**
 * Turns the summary of a closed shift into one complete HTML page, with its styles inside, and
 * returns it as a string. The page's size and side padding come from the paper options in
 * millimetres. The body is a flat list of paragraphs, rows and rules from top to bottom. Rows for
 * optional sums come back as empty strings when there is nothing to show, and the list is filtered
 * before it is joined. Missing sums count as zero, so an incomplete summary still gives a full
 * receipt.
 */
const VENDOR_SITE = 'torvel.example';

export interface PaperOptions {
  shopName?: string;
  cashierName: string;
  /** Millimetres. */
  width: number;
  /**
   * Left and right are padding inside the width, because the body is a border-box: a width of 80
   * with 4 on both sides leaves 72 mm for the text.
   */
  left: number;
  right: number;
  /** The receipt font's face definitions. */
  fontFace: string;
}

export function shiftReceiptHtml(summary: ShiftCloseSummary, paper: PaperOptions): string {
  const style = `${paper.fontFace}
@page { size: ${paper.width}mm auto; margin: 0; }
body { box-sizing: border-box; width: ${paper.width}mm; margin: 0; padding: 0 ${paper.right}mm 0 ${paper.left}mm;
  font: 400 11px/1.35 WKReceiptMono, "Courier New", monospace; color: #000; }
p { margin: 0; }
.row { display: flex; justify-content: space-between; gap: 1mm; }
.row > :first-child { overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
.row > :last-child { flex: none; white-space: nowrap; }
.center { text-align: center; }
.bold { font-weight: 700; }
.large { font-size: 13px; }
.small { font-size: 9px; }
hr { margin: 1mm 0; border: 0; border-top: 1px dashed #000; }`;
  const head = `<meta charset="utf-8"><title>Закрытие смены</title><style>${style}</style>`;
  return `<!doctype html><html lang="ru"><head>${head}</head><body>${lines(summary, paper).join('\n')}</body></html>`;
}

function lines(shift: ShiftCloseSummary, { shopName, cashierName }: PaperOptions): string[] {
  // Formatted once, because it is printed twice: without closed_at the current time stands in, and
  // both places must show the same moment.
  const closedAt = paperDateTime(shift.closed_at || new Date());
  // Sales of 50 000 with refunds of 3 000 give 47 000. The refunds have their own row above this
  // sum.
  const revenue = (shift.total_sales || 0) - (shift.total_refunds || 0);
  const difference = shift.cash_difference || 0;
  return [
    text(shopName || 'Torvel', 'center bold'),
    text('ЗАКРЫТИЕ СМЕНЫ', 'center bold'),
    '<hr>',
    row('Кассир:', cashierName),
    row('Касса:', shift.register_name || '—'),
    row('Открытие:', paperDateTime(shift.opened_at)),
    row('Закрытие:', closedAt),
    '<hr>',
    text('ПРОДАЖИ', 'bold'),
    row('Количество чеков:', String(shift.sales_count ?? 0)),
    row('Наличными:', money(shift.sales_cash)),
    row('Картой:', money(shift.sales_card)),
    rowIfAny('В долг:', shift.sales_debt),
    row('Продажи:', money(shift.total_sales)),
    rowIfAny('Возврат товаров:', shift.total_refunds, '-'),
    row('ВЫРУЧКА:', money(revenue), 'bold'),
    '<hr>',
    text('ДВИЖЕНИЕ НАЛИЧНЫХ', 'bold'),
    row('В кассе (начало):', money(shift.opening_cash)),
    row('Продажи наличными:', `+${money(shift.sales_cash)}`),
    rowIfAny('Внесения:', shift.cash_in, '+'),
    rowIfAny('Переводы (вход):', shift.transfers_in_cash, '+'),
    rowIfAny('Оплата долгов:', shift.debt_payments_cash, '+'),
    rowIfAny('Изъятия:', shift.cash_out, '-'),
    rowIfAny('Возвраты:', shift.refunds_cash, '-'),
    rowIfAny('Оплата поставщикам:', shift.supply_payments_cash, '-'),
    rowIfAny('Переводы (выход):', shift.transfers_out_cash, '-'),
    rowIfAny('Прочие расходы:', shift.other_expenses, '-'),
    '<hr>',
    row('Ожидалось:', money(shift.expected_cash), 'bold'),
    row('В кассе (факт):', money(shift.closing_cash), 'bold'),
    difference > 0 ? row('ИЗЛИШЕК:', `+${money(difference)}`, 'bold large') : '',
    difference < 0 ? row('НЕДОСТАЧА:', money(difference), 'bold large') : '',
    '<hr>',
    text(`Автоматизировано ${VENDOR_SITE}`, 'center bold small'),
    text(closedAt, 'center bold small'),
  ].filter(Boolean);
}

function text(content: string, look: string): string {
  return `<p class="${look}">${escapeHtml(content)}</p>`;
}

/**
 * The value is escaped, but the label goes into the markup as it is, so pass only fixed text as a
 * label.
 */
function row(label: string, value: string, look = ''): string {
  return `<div class="row ${look}"><span>${label}</span><span>${escapeHtml(value)}</span></div>`;
}

/**
 * Zero, missing and negative values give an empty string, which lines() filters out. The sign goes
 * before the formatted sum: 1500 with '-' becomes "-1 500 ₸".
 */
function rowIfAny(label: string, value: number | undefined, sign = ''): string {
  return (value ?? 0) > 0 ? row(label, sign + money(value)) : '';
}

function money(value: number | undefined): string {
  // Undefined and NaN become 0, so a missing sum prints as "0 ₸".
  return `${(Number(value) || 0).toLocaleString('ru-RU')} ₸`;
}

/** 26.12.2025, 08:02 */
export function paperDateTime(moment: string | Date | undefined): string {
  if (!moment) return '-';
  const date = new Date(moment);
  const day = date.toLocaleDateString('ru-RU', { day: '2-digit', month: '2-digit', year: 'numeric' });
  return `${day}, ${clock(date)}`;
}
