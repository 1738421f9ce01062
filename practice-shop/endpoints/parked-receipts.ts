/*
 * Lets cashiers put a receipt aside and take it up again, within the limits of the open shift.
 * Parking stores the items under a chain id, and restoring hands back both, so that a later sale
 * can be traced to the parked receipt. Listing only marks a receipt that was probably sold, while
 * restoring refuses it unless forced. In the handlers, the checks come before anything is removed
 * or stored, so a refusal leaves the parked receipts as they were.
 */
import { randomUUID } from 'node:crypto';
import type { SaleItem } from '../../app/records/sale.ts';
import { type CashierCall, routesForCashiers } from '../guards.ts';
import { type Routes, refuse } from '../http.ts';
import { type ParkedReceipt, parkedReceipts, removeParkedReceipt } from '../parked-receipts.ts';
import { shopTime } from '../shop-time.ts';
import { requireShift } from './shifts.ts';

const MAX_PARKED = 10;

/**
 * A receipt keeps its chain id when it is restored, parked again or sold. So if there is a later sale with
 * the same chain id, the goods were probably sold already, although the receipt is still parked.
 */
function findLaterSale({ db, settings }: CashierCall, parked: ParkedReceipt): object | null {
  // Only sales made after the parking count, since an earlier one with the same chain id says
  // nothing about these goods. The newest comes first, and `get` takes just that row.
  const sale = db
    .prepare(
      `SELECT receipt_number, created_at, total AS total_amount FROM sales
       WHERE source_chain_id = ? AND created_at > ? ORDER BY created_at DESC`,
    )
    .get(parked.chain_id, parked.created_at);
  if (!sale) return null;
  const { created_at, ...known } = sale;
  return { ...known, time: shopTime(String(created_at), settings) };
}

function listParked(call: CashierCall): object {
  const entries = parkedReceipts(call.db, requireShift(call).id).map((parked) => {
    const probably_sold = findLaterSale(call, parked);
    // Converted only for the answer. findLaterSale compares the stored timestamp, so it must
    // receive the unconverted receipt.
    const created_at = shopTime(parked.created_at, call.settings);
    return { ...parked, created_at, ...(probably_sold && { probably_sold }) };
  });
  return { success: true, pending_receipts: entries, max: MAX_PARKED };
}

function parkReceipt(call: CashierCall): object {
  const { db, body } = call;
  // A till may send the same receipt again when it got no answer. This lookup runs before the
  // shift and limit checks, so a repeat succeeds even if the limit has been reached since. Missing
  // tokens become NULL, which equals nothing in SQL, so a request without either is treated as
  // new.
  const known = db
    .prepare(
      `SELECT id, receipt_number, chain_id FROM held_receipts
       WHERE client_token = ? OR origin_offline_number = ? ORDER BY id`,
    )
    .get(body.client_token ?? null, body.origin_offline_number ?? null);
  if (known) return { success: true, pending: known, duplicate: true };

  const shift = requireShift(call);
  const items = (body.items ?? []) as SaleItem[];
  if (!items.length) refuse(400, 'Корзина пуста');
  if (parkedReceipts(db, shift.id).length >= MAX_PARKED)
    refuse(409, `Достигнут лимит отложек (${MAX_PARKED})`);
  // When a restored or replaced receipt is parked anew, its source goes away. This must stay below
  // the refusals above, or a refused request would lose the old receipt.
  if (body.source_pending_number)
    removeParkedReceipt(db, { number: String(body.source_pending_number) }, 'restore');
  const chain_id = String(body.source_chain_id ?? randomUUID());
  // With no rows, coalesce gives 0 and the first number is ОТЛ-1. After id 7 comes ОТЛ-8.
  const { last } = db.prepare('SELECT coalesce(max(id), 0) AS last FROM held_receipts').get() as {
    last: number;
  };
  const receipt_number = `ОТЛ-${last + 1}`;
  // An item's own total wins, even when it is 0. Otherwise price times quantity is used, with a
  // missing or zero quantity taken as 1. A price of 200 with quantity 3 and another item with
  // total 150 give 750.
  const total = items.reduce((sum, item) => sum + (item.total ?? item.price * (item.quantity || 1)), 0);
  const { lastInsertRowid } = db
    .prepare(
      `INSERT INTO held_receipts (receipt_number, shift_id, chain_id, client_token, origin_offline_number, items,
         total_amount, note, created_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      receipt_number,
      shift.id,
      chain_id,
      body.client_token ?? null,
      body.origin_offline_number ?? null,
      JSON.stringify(items),
      total,
      String(body.note ?? ''),
      new Date().toISOString(),
    );
  // SQLite's row id may be typed as a bigint, which JSON can't represent, hence the conversion.
  return { success: true, pending: { id: Number(lastInsertRowid), receipt_number, chain_id } };
}

function restoreReceipt(call: CashierCall): object {
  const { db, params, query } = call;
  const parked = parkedReceipts(db, requireShift(call).id).find(({ id }) => id === Number(params.id));
  if (!parked) refuse(404, 'Отложка не найдена: её восстановили или удалили на другой кассе');
  // `force=1` skips the check, so the cashier can still restore a receipt after the 409 has named
  // the later sale.
  const sale = query.get('force') === '1' ? null : findLaterSale(call, parked);
  if (sale) refuse(409, 'Эта отложка уже продана', { code: 'PENDING_LIKELY_SOLD', sale });
  // The receipt was read before its removal, so the items can still be returned below.
  removeParkedReceipt(db, { id: parked.id }, 'restore');
  return {
    success: true,
    items: parked.items,
    receipt_number: parked.receipt_number,
    chain_id: parked.chain_id,
  };
}

/**
 * With `tombstone` the till reports a removal that it made while it was offline. Then no administrator is
 * needed any more.
 */
const removeReceiptBy =
  (receiptKey: (call: CashierCall) => { id?: number; token?: string }) => (call: CashierCall) => {
    const { db, settings, query } = call;
    const tombstone = query.get('tombstone') === '1';
    // A missing or non-numeric id becomes null. It matches no person in the query below, so the
    // removal is refused where an administrator is required.
    const admin = Number(query.get('admin_id')) || null;
    if (!tombstone && settings.pos_require_admin_for_actions) {
      const known = db.prepare("SELECT 1 FROM people WHERE id = ? AND role = 'admin'").get(admin);
      if (!known) refuse(403, 'Нужен PIN администратора');
    }
    // Milliseconds since 1970, as `Date` expects. A missing value becomes 0, and the time is then
    // left out of the removal's details.
    const at = Number(query.get('at'));
    // Any reason other than `restore` counts as a deletion.
    const reason = query.get('reason') === 'restore' ? 'restore' : 'delete';
    const isRemoved = removeParkedReceipt(db, receiptKey(call), reason, {
      admin,
      ...(at && { at: new Date(at).toISOString() }),
    });
    return isRemoved ? { success: true } : refuse(404, 'Отложка не найдена');
  };

export const parkedReceiptRoutes: Routes = routesForCashiers({
  'GET /api/pos/pending-receipts': listParked,
  'POST /api/pos/hold-receipt': parkReceipt,
  'POST /api/pos/restore-receipt/:id': restoreReceipt,
  'DELETE /api/pos/pending-receipt/:id': removeReceiptBy(({ params }) => ({ id: Number(params.id) })),
  'DELETE /api/pos/pending-receipt/by-token/:token': removeReceiptBy(({ params }) => ({
    token: params.token,
  })),
});
