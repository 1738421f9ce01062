/**
 * The styles of papers that are printed through the printer's driver. The role of a line is its CSS class.
 * Text sizes are the same on narrow and wide paper.
 */
import type { PaperOrder } from './courier.ts';
import type { PaperLayout } from './html.ts';
import type { PaperRefund } from './refund.ts';
import { type PaperSale, saleNumber } from './sale.ts';

// A delivery has a picture of a van in light colours. They would disappear in black-and-white
// print, so the picture is made black.
const GOODS_STYLE = `
.goods { margin-top: 4px; padding-left: 3ch; text-indent: -3ch; text-wrap: pretty; }
.code { padding-left: 10px; font-weight: 600; }
.component { padding-left: 10px; font-weight: 700; }
.delivery { filter: brightness(0); }`;

// Only the total has heavy lines above and below it, so that customers with
// weak eyes find it without reading.
const RECEIPT_STYLE = `${GOODS_STYLE}
p { font-size: 12px; }
.shop { font-size: 14px; }
.title { margin-top: 4px; font-size: 13px; }
.discount, .fee, .delivery, .total { margin: 4px 0; font-size: 14px; font-weight: 700; }
.total { margin: 6px 0; padding: 4px 0; border: solid #000; border-width: 2px 0; }
.total + hr { display: none; }
.fiscal, .autonomous, .site { font-size: 11px; text-align: center; text-wrap: balance; }
.autonomous { font-style: italic; }
.site, .maker { font-weight: 700; }
.fiscal-title { margin: 6px 0; }
:not(.footer) + .footer { margin-top: 6px; }`;

export const saleLayout = (sale: PaperSale, feed = 2): PaperLayout => ({
  title: `Чек №${saleNumber(sale)}`,
  feed,
  style: `${RECEIPT_STYLE}
.discount { color: #16a34a; }
.loyalty { font-size: 14px; }
.vat { margin-top: 4px; text-align: right; }
.maker { font-size: 11px; }`,
});

export const refundLayout = (refund: PaperRefund): PaperLayout => ({
  title: `Возврат №${refund.refund_id || ''}`,
  feed: 2,
  style: `${RECEIPT_STYLE}
.title > :first-child { flex: auto; text-align: center; }
.original { font-size: 11px; text-align: center; }
.reason { font-size: 11px; font-style: italic; }`,
});

export const repaymentLayout: PaperLayout = {
  title: 'Погашение долга',
  feed: 2,
  style: `${RECEIPT_STYLE}
.title, .customer { text-align: center; text-wrap: balance; }
.sum { font-size: 20px; }`,
};

export const courierLayout = (order: PaperOrder): PaperLayout => ({
  title: `Чек доставки ${order.order_number || ''}`,
  feed: 0,
  style: `${GOODS_STYLE}
body { padding-top: 4mm; padding-bottom: 4mm; font-size: 11px; line-height: 1.3; }
.title { font-size: 16px; }
.number, .goods, .delivery, .box { font-size: 13px; font-weight: 700; }
.date, .receipt, .footer { font-size: 10px; }
.field, .address, .component, .price { font-size: 12px; }
.goods { margin-top: 6px; }
.price { margin-bottom: 6px; }
.price, .receipt, .hint { font-weight: 600; }
.total { justify-content: center; column-gap: 1ch; margin: 8px 0; padding: 6px 0; font-size: 14px;
  border: solid #000; border-width: 2px 0; }
.total > :last-child { margin-left: 0; }
.box { margin: 6px 0 12px; padding: 6px 2px; border: 2px solid #000; }
.sum { font-size: 18px; }
.expected { font-size: 20px; }
.hint { font-size: 11px; }`,
});

export const xReportLayout: PaperLayout = {
  title: 'X-отчёт',
  feed: 0,
  style: `
body { padding-top: 4mm; padding-bottom: 4mm; }
.title { font-size: 15px; }
.subtitle { font-weight: 700; }
.date, .hint, .footer { font-size: 12px; }
.section { margin: 6px 0 3px; font-size: 14px; }
.row { margin: 2px 0; font-size: 14px; }
.row > :last-child { font-weight: 600; }
.box { margin: 8px 0; padding: 8px 0; border: solid #000; border-width: 2px 0; }
.box + hr { display: none; }
.sum { font-size: 17px; }
.hint { font-style: italic; }
:not(.footer) + .footer { margin-top: 10px; }`,
};

export const shiftCloseLayout: PaperLayout = {
  title: 'Закрытие смены',
  feed: 0,
  style: `
body { font-size: 11px; }
.difference { font-size: 13px; }
.maker, .date { font-size: 9px; font-weight: 700; }`,
};
