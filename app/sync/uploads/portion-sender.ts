import type { SyncResult } from '../../records/result.ts';
import type { UnbookedRecord } from '../../store/unbooked-records.ts';
import { isAnswerAboutRecords } from './upload-queue.ts';

/** Some hundred kilobytes: a slow line carries them within the time-out, and no proxy finds them too large. */
const MAX_LINES_PER_REQUEST = 500;
/** A starting till, or a cashier who closes the shift, waits for the upload: it leaves the rest to the next one. */
const MAX_RUN_MS = 30_000;
/** Of one run: a server in trouble is not asked on and on, and the next run finds the rest. */
const MAX_FAILURES = 20;
const MAX_FAILURES_WITHOUT_SUCCESS = 4;

interface QueuedRecord {
  local_id: number | string;
  items?: unknown[];
  errors?: number;
}

export interface PortionResult<Row> extends SyncResult {
  /** The rows that the server left out of its success. */
  unbooked?: UnbookedRecord<Row>[];
}

/**
 * After weeks without the server thousands of records wait. In one request they would run into its time-out at
 * every try, and never arrive. So they go portion by portion, each marked before the next one leaves; an
 * ordinary queue is a single portion.
 *
 * Nor may one record that the server won't take hold up the others: a portion that was answered with a failure goes
 * again in smaller ones, until that record has failed alone. `noteUnbooked` hears of it when the run ends.
 */
export function createPortionSender<Row extends QueuedRecord>(
  send: (rows: Row[]) => Promise<PortionResult<Row>>,
  noteUnbooked: (
    unbooked: UnbookedRecord<Row>[],
    rows: Row[],
    hasBookedAny: boolean,
  ) => Promise<void> = async () => {},
): (rows: Row[]) => Promise<SyncResult> {
  return async (rows) => {
    const sum: SyncResult = { success: true, synced: 0, errors: 0 };
    const add = ({ synced = 0, errors = 0, errorDetails }: Partial<SyncResult>) => {
      sum.synced! += synced;
      sum.errors! += errors;
      if (errorDetails) sum.errorDetails = [...(sum.errorDetails ?? []), ...errorDetails];
    };
    const deadline = performance.now() + MAX_RUN_MS;
    const allUnbooked: UnbookedRecord<Row>[] = [];
    let hasBookedAny = false;
    let failures = 0;
    let failure: unknown;
    // Those that have failed before keep nobody waiting.
    const portions = [
      ...splitIntoPortions(rows.filter(({ errors }) => !errors)),
      ...splitIntoPortions(rows.filter(({ errors }) => errors)),
    ];
    while (portions.length > 0 && performance.now() <= deadline) {
      const portion = portions.shift()!;
      try {
        const { unbooked = [], ...result } = await send(portion);
        add(result);
        allUnbooked.push(...unbooked);
        hasBookedAny ||= unbooked.length < portion.length;
      } catch (error) {
        failure = error;
        if (!isAnswerAboutRecords(error)) break;
        if (portion.length > 1) portions.unshift(...splitFailedPortion(portion, hasBookedAny));
        else {
          const [row] = portion as [Row];
          allUnbooked.push({ row, reason: error.message });
          add({ errors: 1, errorDetails: [{ local_id: row.local_id, error: error.message }] });
        }
        failures++;
        if (failures >= (hasBookedAny ? MAX_FAILURES : MAX_FAILURES_WITHOUT_SUCCESS)) break;
      }
    }
    // After a slow failure there was no time to ask for one alone: it speaks for all that wait.
    if (!hasBookedAny && allUnbooked.length === 0 && isAnswerAboutRecords(failure))
      allUnbooked.push({ row: rows[0]!, reason: failure.message });
    // Whether the server takes others is known only now.
    await noteUnbooked(allUnbooked, rows, hasBookedAny);
    if (failure && !(hasBookedAny && isAnswerAboutRecords(failure))) throw failure;
    return sum;
  };
}

/**
 * In halves, once the server is known to take anything; until then a single record asks it. Each time others stand in
 * front: always the same few could end every run.
 */
function splitFailedPortion<Row>(portion: Row[], hasBookedAny: boolean): Row[][] {
  const start = Math.floor(Math.random() * portion.length);
  const rotated = [...portion.slice(start), ...portion.slice(0, start)];
  const length = hasBookedAny ? Math.ceil(portion.length / 2) : 1;
  return [rotated.slice(0, length), rotated.slice(length)];
}

function splitIntoPortions<Row extends QueuedRecord>(rows: Row[]): Row[][] {
  const portions: Row[][] = [];
  let lines = MAX_LINES_PER_REQUEST;
  for (const row of rows) {
    const rowLines = 1 + (row.items?.length ?? 0);
    if (lines + rowLines > MAX_LINES_PER_REQUEST) {
      portions.push([]);
      lines = 0;
    }
    portions.at(-1)!.push(row);
    lines += rowLines;
  }
  return portions;
}
