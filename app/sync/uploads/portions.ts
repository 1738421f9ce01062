import type { SyncResult } from '../../records/result.ts';

/** Some hundred kilobytes: a slow line carries them within the time-out, and no proxy finds them too large. */
const LINES_A_REQUEST = 500;
/** A starting till, or a cashier who closes the shift, waits for the upload: it leaves the rest to the next one. */
const LONGEST_MS = 30_000;

interface Queued {
  local_id: number | string;
  items?: unknown[];
}

/**
 * After weeks without the server thousands of records wait. In one request they would run into its time-out at
 * every try, and never arrive. So they go portion by portion, each marked before the next one leaves; an
 * ordinary queue is a single portion.
 */
export function inPortions<Row extends Queued>(
  send: (rows: Row[]) => Promise<SyncResult>,
): (rows: Row[]) => Promise<SyncResult> {
  return async (rows) => {
    const sum: SyncResult = { success: true, synced: 0, errors: 0 };
    const end = performance.now() + LONGEST_MS;
    for (const portion of portions(rows)) {
      if (performance.now() > end) break;
      const { synced = 0, errors = 0, errorDetails } = await send(portion);
      sum.synced! += synced;
      sum.errors! += errors;
      if (errorDetails) sum.errorDetails = [...(sum.errorDetails ?? []), ...errorDetails];
    }
    return sum;
  };
}

function portions<Row extends Queued>(rows: Row[]): Row[][] {
  const all: Row[][] = [];
  let lines = LINES_A_REQUEST;
  for (const row of rows) {
    const own = 1 + (row.items?.length ?? 0);
    if (lines + own > LINES_A_REQUEST) {
      all.push([]);
      lines = 0;
    }
    all.at(-1)!.push(row);
    lines += own;
  }
  return all;
}
