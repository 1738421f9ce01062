import type { HeldReceipt } from '../../../../../records/sale.ts';
import { postParking } from './park.ts';
import { isWorkRunning, type ParkedStore, runWork } from './parked-store.ts';
import { needsUpload, readRows, replaceByServerCopy, withLockedRows } from './rows.ts';
import { sendTombstones } from './tombstones.ts';

const UPLOAD_TIMEOUT_MS = 15_000;

/**
 * Tells the server what was parked, restored or deleted without its knowledge. Returns true if the list may
 * have changed.
 */
export async function uploadParkedReceipts(store: ParkedStore): Promise<boolean> {
  if (isWorkRunning(store, 'upload')) return false;
  return runWork(store, 'upload', async () => {
    const { deleted } = await sendTombstones(store, 'reconnect');
    const rows = (await readRows(store)) ?? [];
    for (const row of rows.filter(needsUpload)) await uploadRow(store, row);
    return rows.length > 0 || deleted > 0;
  });
}

/**
 * The cashier may restore or delete the receipt at any moment. So the row is checked before the request, and
 * again after the answer.
 */
async function uploadRow(store: ParkedStore, row: HeldReceipt): Promise<void> {
  const isStillWaiting = (rows: HeldReceipt[]) =>
    rows.some((own) => own.id === row.id && own.receipt_number === row.receipt_number && needsUpload(own));
  const client_token = row.client_token || `off-${row.cashier_id || 0}-${row.receipt_number}`;
  const { posted } = await withLockedRows(store, async (rows) => ({
    posted: isStillWaiting(rows) && postParking(store, { ...row, client_token }, UPLOAD_TIMEOUT_MS),
  }));
  if (!posted) return;
  const { ok, answer } = await posted;
  const registered = ok && answer.success && answer.pending;
  if (!registered) return;
  await withLockedRows(store, async (rows) => {
    if (isStillWaiting(rows)) await replaceByServerCopy(store, row, registered);
  });
}
