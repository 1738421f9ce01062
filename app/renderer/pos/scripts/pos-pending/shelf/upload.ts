import type { HeldReceipt } from '../../../../../records/sale.ts';
import { postHold } from './park.ts';
import { readRows, replaceByCopy, waitsForUpload, withRows } from './rows.ts';
import { isRunning, run, type Shelf } from './shelf.ts';
import { flush } from './tombstones.ts';

const UPLOAD_TIMEOUT_MS = 15_000;

/** Brings the shop what was held and used up without it. True when the list may have changed. */
export async function upload(shelf: Shelf): Promise<boolean> {
  if (isRunning(shelf, 'upload')) return false;
  return run(shelf, 'upload', async () => {
    const { deleted } = await flush(shelf, 'reconnect');
    const rows = (await readRows(shelf)) ?? [];
    for (const row of rows.filter(waitsForUpload)) await send(shelf, row);
    return rows.length > 0 || deleted > 0;
  });
}

/** The cashier may restore or delete the receipt at any moment: before it leaves, and before it is answered. */
async function send(shelf: Shelf, row: HeldReceipt): Promise<void> {
  const stillWaits = (rows: HeldReceipt[]) =>
    rows.some((own) => own.id === row.id && own.receipt_number === row.receipt_number && waitsForUpload(own));
  const client_token = row.client_token || `off-${row.cashier_id || 0}-${row.receipt_number}`;
  const { posted } = await withRows(shelf, async (rows) => ({
    posted: stillWaits(rows) && postHold(shelf, { ...row, client_token }, UPLOAD_TIMEOUT_MS),
  }));
  if (!posted) return;
  const { ok, answer } = await posted;
  const registered = ok && answer.success && answer.pending;
  if (!registered) return;
  await withRows(shelf, async (rows) => {
    if (stillWaits(rows)) await replaceByCopy(shelf, row, registered);
  });
}
