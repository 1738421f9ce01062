import type { HeldReceipt } from '../../../../../records/sale.ts';
import {
  deleteRow,
  entryOf,
  isOwn,
  isRowOf,
  isTombstone,
  readRows,
  replaceByCopy,
  withRows,
} from './rows.ts';
import type { Entry, Shelf } from './shelf.ts';
import { flush } from './tombstones.ts';

export const USUAL_MAX = 10;

export interface HeldList {
  entries: Entry[];
  /** Absent when the shop did not answer. */
  max?: number;
  /** Neither the shop nor this computer could be read. */
  isUnknown?: boolean;
}

export async function listHere(shelf: Shelf): Promise<HeldList> {
  const rows = await readRows(shelf);
  const entries = (rows ?? []).filter((row) => !isTombstone(row)).map(entryOf);
  return { entries, isUnknown: !rows };
}

/** The shop's list with what it does not know yet; this computer's rows follow it. */
export async function list(shelf: Shelf, timeoutMs?: number): Promise<HeldList> {
  if (shelf.owed.size > 0) await flush(shelf, 'list');
  const before = (await readRows(shelf)) ?? [];
  const { ok, answer } = await shelf.ask<{ pending_receipts: Entry[]; max: number }>(
    '/api/pos/pending-receipts',
    { timeoutMs },
  );
  if (!ok) return listHere(shelf);
  const listed = (answer.pending_receipts ?? []).map((entry) => ({ ...entry, is_offline: false }));
  const rows = await withRows(shelf, async (rows) => {
    await follow(shelf, listed, rows, before);
    return rows;
  });

  // Those of before, too: they may have been delivered after the shop had made this list.
  const tombstones = [...shelf.owed, ...before, ...rows].filter(isTombstone);
  if (rows.some(isTombstone)) await flush(shelf, 'list');
  const unknown = rows.filter((row) => isOwn(row) && !listed.some((entry) => isRowOf(entry, row)));
  const live = listed.filter((entry) => !tombstones.some((row) => isRowOf(entry, row)));
  return { entries: [...unknown.map(entryOf), ...live], max: answer.max || USUAL_MAX };
}

async function follow(
  shelf: Shelf,
  listed: Entry[],
  rows: HeldReceipt[],
  before: HeldReceipt[],
): Promise<void> {
  for (const row of rows.filter((row) => !isTombstone(row))) {
    const entry = listed.find((entry) => isRowOf(entry, row));
    if (isOwn(row)) {
      if (entry) await replaceByCopy(shelf, row, entry);
      continue;
    }
    // Of a receipt that was held after the question the answer says nothing.
    const wasAskedFor = before.some(({ receipt_number }) => receipt_number === row.receipt_number);
    if (!entry && wasAskedFor) await deleteRow(shelf, row);
  }
}
