import type { SyncResult } from '../../records/result.ts';
import type { UnbookedRecord } from '../../store/unbooked-records.ts';
import { isAnswerAboutRecords } from './upload-queue.ts';

/**
 * 500 lines are some hundred kilobytes. A slow connection can send them before the time-out, and they are not
 * too large for a proxy.
 */
const MAX_LINES_PER_REQUEST = 500;
/**
 * After this time, an upload stops and leaves the rest to the next one. Otherwise a starting till, or a
 * cashier who closes the shift, would have to wait too long.
 */
const MAX_RUN_MS = 30_000;
/**
 * After this many failed requests an upload stops, so that it does not burden a server in trouble. The next
 * upload sends the rest. The lower limit applies while the server has not booked any record.
 */
const MAX_FAILURES = 20;
const MAX_FAILURES_WITHOUT_SUCCESS = 4;

interface QueuedRecord {
  local_id: number | string;
  items?: unknown[];
  errors?: number;
}

export interface PortionResult<Row> extends SyncResult {
  /** The rows that the server has not booked, although it reported a success. */
  unbooked?: UnbookedRecord<Row>[];
}

/**
 * Sends the records of an upload queue in portions. After weeks offline, thousands of records are unsent, and
 * one request with all of them would end in a time-out at every try. Each portion is marked as sent before
 * the next one is sent. A queue of usual length is a single portion.
 *
 * One record that the server does not book must not stop the others. So a failed portion is sent again in
 * smaller portions, until this record fails alone. At the end of the run, `noteUnbooked` gets all unbooked
 * records.
 *
 * The server may need seconds for each sale, because it also registers the sale with the fiscal data
 * operator. So if a request fails after a long time, the next runs send smaller portions, which then grow
 * again. Create the sender only once for each queue, because it remembers their size.
 */
export function createPortionSender<Row extends QueuedRecord>(
  send: (rows: Row[]) => Promise<PortionResult<Row>>,
  noteUnbooked: (
    unbooked: UnbookedRecord<Row>[],
    rows: Row[],
    hasBookedAny: boolean,
  ) => Promise<void> = async () => {},
): (rows: Row[]) => Promise<SyncResult> {
  let maxLines = MAX_LINES_PER_REQUEST;
  return async (rows) => {
    const sum: SyncResult = { success: true, synced: 0, errors: 0 };
    const addToSum = ({ synced = 0, errors = 0, errorDetails }: Partial<SyncResult>) => {
      sum.synced! += synced;
      sum.errors! += errors;
      if (errorDetails) sum.errorDetails = [...(sum.errorDetails ?? []), ...errorDetails];
    };
    const deadline = performance.now() + MAX_RUN_MS;
    const allUnbooked: UnbookedRecord<Row>[] = [];
    let hasBookedAny = false;
    let failures = 0;
    let failure: unknown;
    // Records that have failed before are sent last, so that the others do not wait for them.
    const portions = [
      ...splitIntoPortions(
        rows.filter(({ errors }) => !errors),
        maxLines,
      ),
      ...splitIntoPortions(
        rows.filter(({ errors }) => errors),
        maxLines,
      ),
    ];
    while (portions.length > 0 && performance.now() <= deadline) {
      const portion = portions.shift()!;
      try {
        const { unbooked = [], ...result } = await send(portion);
        addToSum(result);
        allUnbooked.push(...unbooked);
        hasBookedAny ||= unbooked.length < portion.length;
      } catch (error) {
        failure = error;
        if (performance.now() > deadline) maxLines = Math.ceil(maxLines / 4);
        if (!isAnswerAboutRecords(error)) break;
        if (portion.length > 1) portions.unshift(...splitFailedPortion(portion, hasBookedAny));
        else {
          const [row] = portion as [Row];
          allUnbooked.push({ row, reason: error.message });
          addToSum({ errors: 1, errorDetails: [{ local_id: row.local_id, error: error.message }] });
        }
        failures++;
        if (failures >= (hasBookedAny ? MAX_FAILURES : MAX_FAILURES_WITHOUT_SUCCESS)) break;
      }
    }
    if (!failure) maxLines = Math.min(MAX_LINES_PER_REQUEST, maxLines * 2);
    // The time was over before a record was sent alone, so it is not known which records fail. Note the
    // failure for the first record. Otherwise `noteUnbooked` would not count it at all.
    if (!hasBookedAny && allUnbooked.length === 0 && isAnswerAboutRecords(failure))
      allUnbooked.push({ row: rows[0]!, reason: failure.message });
    // Only now is it known whether the server has booked any other records.
    await noteUnbooked(allUnbooked, rows, hasBookedAny);
    if (failure && !(hasBookedAny && isAnswerAboutRecords(failure))) throw failure;
    return sum;
  };
}

/**
 * Splits a failed portion into halves. If the server has not booked anything in this run, the first part is a
 * single record, to test the server. The first record is chosen at random. Otherwise the same few records
 * could fail first in every run and end it.
 */
function splitFailedPortion<Row>(portion: Row[], hasBookedAny: boolean): Row[][] {
  const start = Math.floor(Math.random() * portion.length);
  const rotated = [...portion.slice(start), ...portion.slice(0, start)];
  const length = hasBookedAny ? Math.ceil(portion.length / 2) : 1;
  return [rotated.slice(0, length), rotated.slice(length)];
}

function splitIntoPortions<Row extends QueuedRecord>(rows: Row[], maxLines: number): Row[][] {
  const portions: Row[][] = [];
  let lines = maxLines;
  for (const row of rows) {
    const rowLines = 1 + (row.items?.length ?? 0);
    if (lines + rowLines > maxLines) {
      portions.push([]);
      lines = 0;
    }
    portions.at(-1)!.push(row);
    lines += rowLines;
  }
  return portions;
}
