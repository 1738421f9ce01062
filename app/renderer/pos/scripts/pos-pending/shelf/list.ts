import type { HeldReceipt } from '../../../../../records/sale.ts';
import type { ParkedEntry, ParkedStore } from './parked-store.ts';
import {
  deleteRow,
  entryFromRow,
  isRowOfEntry,
  isTombstone,
  isUnsentRow,
  readRows,
  replaceByServerCopy,
  withLockedRows,
} from './rows.ts';
import { sendTombstones } from './tombstones.ts';

export const DEFAULT_MAX_PARKED = 10;

export interface ParkedList {
  entries: ParkedEntry[];
  /** Missing if the server has returned no list. */
  max?: number;
  /** True if neither the server's list nor the till's rows could be read. */
  isUnknown?: boolean;
}

export async function listOnTill(store: ParkedStore): Promise<ParkedList> {
  const rows = await readRows(store);
  const entries = (rows ?? []).filter((row) => !isTombstone(row)).map(entryFromRow);
  return { entries, isUnknown: !rows };
}

/**
 * Returns the server's list together with the receipts that the server doesn't have yet, and updates the
 * till's rows from this list. Without the server's list, returns only the till's rows.
 */
export async function syncParkedList(store: ParkedStore, timeoutMs?: number): Promise<ParkedList> {
  if (store.browserTombstones.size > 0) await sendTombstones(store, 'list');
  const rowsBefore = (await readRows(store)) ?? [];
  const { ok, answer } = await store.ask<{ pending_receipts: ParkedEntry[]; max: number }>(
    '/api/pos/pending-receipts',
    { timeoutMs },
  );
  if (!ok) return listOnTill(store);
  const listed = (answer.pending_receipts ?? []).map((entry) => ({ ...entry, is_offline: false }));
  const rows = await withLockedRows(store, async (rows) => {
    await updateRowsFromList(store, listed, rows, rowsBefore);
    return rows;
  });

  // Tombstones in `rowsBefore` count, too: the server may have made its list before it got them.
  const tombstones = [...store.browserTombstones, ...rowsBefore, ...rows].filter(isTombstone);
  if (rows.some(isTombstone)) await sendTombstones(store, 'list');
  const unsentRows = rows.filter(
    (row) => isUnsentRow(row) && !listed.some((entry) => isRowOfEntry(entry, row)),
  );
  const liveEntries = listed.filter((entry) => !tombstones.some((row) => isRowOfEntry(entry, row)));
  return {
    entries: [...unsentRows.map(entryFromRow), ...liveEntries],
    max: answer.max || DEFAULT_MAX_PARKED,
  };
}

async function updateRowsFromList(
  store: ParkedStore,
  listed: ParkedEntry[],
  rows: HeldReceipt[],
  rowsBefore: HeldReceipt[],
): Promise<void> {
  for (const row of rows.filter((row) => !isTombstone(row))) {
    const entry = listed.find((entry) => isRowOfEntry(entry, row));
    if (isUnsentRow(row)) {
      if (entry) await replaceByServerCopy(store, row, entry);
      continue;
    }
    // A receipt that was parked after the request can't be in the answer, so its row stays.
    const wasAskedFor = rowsBefore.some(({ receipt_number }) => receipt_number === row.receipt_number);
    if (!entry && wasAskedFor) await deleteRow(store, row);
  }
}
