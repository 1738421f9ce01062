/*
 * Handles what the till prints: receipt layout settings, the shop's printer, and the fiscal
 * operator's receipt as ready-made text lines. The settings live in one `paper` object, and saving
 * spreads the old object first so that untouched fields survive. The operator's receipt is rebuilt
 * from the stored sale and its items on each request.
 */
import type { DatabaseSync } from 'node:sqlite';
import { fiscaliseSale } from '../fiscal.ts';
import { type CashierCall, routesForCashiers } from '../guards.ts';
import { type Routes, refuse } from '../http.ts';
import type { BookedSale } from '../sales.ts';
import { type Settings, saveSettings } from '../settings.ts';

function receiptSettings({ settings: { shop_name, paper } }: CashierCall): object {
  return {
    success: true,
    settings: {
      receipt_paper_width: paper.paper_width,
      receipt_left_padding: paper.left_padding,
      receipt_right_padding: paper.right_padding,
      receipt_shop_name: shop_name,
      receipt_shop_address: paper.shop_address,
      receipt_shop_bin: paper.shop_bin,
      receipt_footer_text: paper.footer_text,
      webkassa_tax_percent: paper.vat_rate,
      vat_rate_by_register: paper.vat_rate_by_register,
    },
  };
}

/**
 * Changes the printer of the whole shop. Only old tills send this, because they can't store a printer
 * of their own.
 */
function saveShopPrinter({ db, settings: { paper }, body }: CashierCall): object {
  // The comparison is strict, so the width must arrive as a number: the string "58" is refused.
  if (body.paper_width !== 58 && body.paper_width !== 80) refuse(400, 'Лента бывает 58 или 80 мм');
  // A missing padding keeps the shop's current value, while an explicit 0 is accepted, because
  // `??` replaces only null and undefined.
  const printerSettings = {
    printer_name: String(body.printer_name ?? ''),
    paper_width: body.paper_width,
    left_padding: Number(body.left_padding ?? paper.left_padding),
    right_padding: Number(body.right_padding ?? paper.right_padding),
  };
  saveSettings(db, { paper: { ...paper, ...printerSettings } });
  return { success: true };
}

function operatorReceipt({ db, settings, params, query }: CashierCall): object {
  const sale = db.prepare('SELECT * FROM sales WHERE id = ?').get(params.id!) as unknown as
    | BookedSale
    | undefined;
  if (!sale) refuse(404, 'Продажа не найдена');
  // A sale without a fiscal number and a shop that uses another operator both count as having no
  // such receipt. Only after that does an unreachable operator give a 502.
  if (!sale.fiscal_number || settings.ofd_provider !== 'webkassa') refuse(404, 'У продажи нет чека WebKassa');
  if (!settings.ofd_reachable) refuse(502, 'ОФД не отвечает');
  const lines = operatorLines(db, settings, sale, query.get('paper_kind') === '0' ? 48 : 36);
  // The defaults come before the spread, so a line that sets its own Type or Style keeps it. Order
  // counts from 1.
  return {
    success: true,
    receipt_number: sale.receipt_number,
    loyalty: sale.loyalty ? JSON.parse(sale.loyalty) : undefined,
    lines: lines.map((line, at) => ({ Order: at + 1, Type: 0, Style: 0, ...line })),
  };
}

/**
 * The text of the fiscal operator's receipt. The operator aligns text with spaces, and fills every line to
 * the full width.
 */
function operatorLines(db: DatabaseSync, settings: Settings, sale: BookedSale, columns: number): object[] {
  const formatAmount = (amount: unknown) => Number(amount).toFixed(2).replace('.', ',');
  const paddedLine = (text: string) => ({ Value: text.padEnd(columns) });
  // The shift halves the free space and rounds down. A text of 15 characters in 36 columns gets 10
  // spaces before it and 11 after. The maximum with 0 is needed because `repeat` throws on a
  // negative count.
  const centredLine = (text: string) =>
    paddedLine(' '.repeat(Math.max(0, (columns - text.length) >> 1)) + text);
  // In 36 columns, `ИТОГО:` takes 6, so an amount like 450,00 is padded to 30 and ends at the
  // right edge. If both parts don't fit, nothing is cut and the line grows longer than the paper.
  const twoColumnLine = (left: string, right: string) =>
    paddedLine(left + right.padStart(columns - left.length));
  const ruler = paddedLine('-'.repeat(columns));
  const items = db.prepare('SELECT * FROM sale_items WHERE sale_id = ? ORDER BY id').all(sale.id);
  const { fiscal } = fiscaliseSale(db, settings, sale) as { fiscal: { ticket_url: string } };
  // Long item names are cut into pieces of at most `columns` characters: 80 characters in 36
  // columns give 36, 36 and 8. The match can't be null, because the text begins with the item's
  // number.
  return [
    { Type: 1, Value: '' },
    { ...centredLine(settings.shop_name), Style: 1 },
    centredLine(`БИН ${settings.paper.shop_bin}`),
    ruler,
    ...items.flatMap((item, at) => [
      ...`${at + 1}. ${item.name}`.match(new RegExp(`.{1,${columns}}`, 'g'))!.map(paddedLine),
      twoColumnLine(`   ${item.quantity} x ${formatAmount(item.price)}`, formatAmount(item.total)),
    ]),
    ruler,
    { ...twoColumnLine('ИТОГО:', formatAmount(sale.total)), Style: 1 },
    paddedLine(`Фискальный признак: ${sale.fiscal_number}`),
    centredLine('ФИСКАЛЬНЫЙ ЧЕК'),
    { Type: 2, Value: fiscal.ticket_url },
  ];
}

export const paperRoutes: Routes = routesForCashiers({
  'GET /api/settings/receipt': receiptSettings,
  'GET /api/pos/printer-settings': ({ settings }) => ({ ...settings.paper, shop_name: settings.shop_name }),
  'PUT /api/pos/printer-settings': saveShopPrinter,
  'POST /api/pos/toggle-auto-print': ({ db, settings: { paper } }) => {
    saveSettings(db, { paper: { ...paper, auto_print: !paper.auto_print } });
    // `paper` still holds the value from before the save, so negating it again gives the state
    // just stored.
    return { success: true, auto_print: !paper.auto_print };
  },
  'GET /api/pos/sale/:id/webkassa-receipt': operatorReceipt,
});
