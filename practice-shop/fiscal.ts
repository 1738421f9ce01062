import type { DatabaseSync } from 'node:sqlite';
import type { BookedSale } from './sales.ts';
import type { Settings } from './settings.ts';

const DAY_SECONDS = 24 * 3600;

export function isOfdEnabled(settings: Settings): boolean {
  return (
    (settings.ofd_provider === 'webkassa' && settings.webkassa_enabled) ||
    (settings.ofd_provider === 'rekassa' && settings.rekassa_enabled)
  );
}

/**
 * The fiscal operator's shift lasts 24 hours from its first fiscal receipt. After that the operator refuses
 * receipts until the Z-report.
 */
export function fiscalShiftTimer(
  db: DatabaseSync,
  shiftId: number,
): { expired: boolean; seconds_left: number } | null {
  const firstReceiptAt = db
    .prepare('SELECT min(created_at) AS at FROM sales WHERE shift_id = ? AND fiscal_number IS NOT NULL')
    .get(shiftId)?.at as string | null;
  if (!firstReceiptAt) return null;
  const seconds_left = Math.max(
    0,
    DAY_SECONDS - Math.floor((Date.now() - Date.parse(firstReceiptAt)) / 1000),
  );
  return { expired: seconds_left === 0, seconds_left };
}

/**
 * Registers a sale with the fiscal operator if the shop's settings require it or the customer asks for
 * it (`force`). Returns the fields that the receipt prints. The sale stays valid if the operator does
 * not accept it.
 */
export function fiscaliseSale(db: DatabaseSync, settings: Settings, sale: BookedSale, force = false): object {
  if (sale.fiscal_number) return fiscalFields(settings, sale, sale.fiscal_number);
  const mode = settings.ofd_fiscal_mode;
  const selectPayment = db.prepare('SELECT 1 FROM sale_payments WHERE sale_id = ? AND kind = ?');
  const isWanted =
    isOfdEnabled(settings) && (force || mode === 'all' || Boolean(selectPayment.get(sale.id, mode)));
  if (!isWanted) return {};
  if (!settings.ofd_reachable) return { fiscal_error: 'ОФД не отвечает' };
  if (fiscalShiftTimer(db, sale.shift_id)?.expired)
    return { fiscal_error: 'Смена в ОФД открыта больше 24 часов' };
  const fiscal_number = String(700_000_000_000 + sale.id);
  db.prepare('UPDATE sales SET fiscal_number = ? WHERE id = ?').run(fiscal_number, sale.id);
  return fiscalFields(settings, sale, fiscal_number);
}

function fiscalFields(settings: Settings, sale: BookedSale, fiscal_number: string): object {
  const ticket_url = `https://ofd.example/ticket?i=${fiscal_number}&s=${sale.total}`;
  return {
    fiscal_number,
    fiscal: {
      check_number: fiscal_number,
      ticket_url,
      qr_code: ticket_url,
      unique_number: 'SWK00000001',
      registration_number: '010100000001',
      check_order_number: sale.id,
      address: `г. Алматы, ${settings.shop_name}`,
      offline_mode: false,
      datetime: sale.created_at,
    },
  };
}
