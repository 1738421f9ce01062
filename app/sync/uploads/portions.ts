import type { SyncResult } from '../../records/result.ts';
import type { NotTaken } from '../../store/not-taken.ts';
import { isAnswered } from './queue.ts';

/** Some hundred kilobytes: a slow line carries them within the time-out, and no proxy finds them too large. */
const LINES_A_REQUEST = 500;
/** A starting till, or a cashier who closes the shift, waits for the upload: it leaves the rest to the next one. */
const LONGEST_MS = 30_000;
/** Of one run: a server in trouble is not asked on and on, and the next run finds the rest. */
const MOST_FAILURES = 20;
const MOST_WITHOUT_SUCCESS = 4;

interface Queued {
  local_id: number | string;
  items?: unknown[];
  errors?: number;
}

export interface Sent<Row> extends SyncResult {
  /** The rows that the server left out of its success. */
  notTaken?: NotTaken<Row>[];
}

/**
 * After weeks without the server thousands of records wait. In one request they would run into its time-out at
 * every try, and never arrive. So they go portion by portion, each marked before the next one leaves; an
 * ordinary queue is a single portion.
 *
 * Nor may one record that the server won't take hold up the others: a portion that was answered with a failure goes
 * again in smaller ones, until that record has failed alone. `settle` hears of it when the run ends.
 */
export function inPortions<Row extends Queued>(
  send: (rows: Row[]) => Promise<Sent<Row>>,
  settle: (notTaken: NotTaken<Row>[], rows: Row[], takesAny: boolean) => Promise<void> = async () => {},
): (rows: Row[]) => Promise<SyncResult> {
  return async (rows) => {
    const sum: SyncResult = { success: true, synced: 0, errors: 0 };
    const add = ({ synced = 0, errors = 0, errorDetails }: Partial<SyncResult>) => {
      sum.synced! += synced;
      sum.errors! += errors;
      if (errorDetails) sum.errorDetails = [...(sum.errorDetails ?? []), ...errorDetails];
    };
    const end = performance.now() + LONGEST_MS;
    const left: NotTaken<Row>[] = [];
    let takesAny = false;
    let failures = 0;
    let failure: unknown;
    // Those that have failed before keep nobody waiting.
    const waiting = [
      ...portions(rows.filter(({ errors }) => !errors)),
      ...portions(rows.filter(({ errors }) => errors)),
    ];
    while (waiting.length > 0 && performance.now() <= end) {
      const portion = waiting.shift()!;
      try {
        const { notTaken = [], ...result } = await send(portion);
        add(result);
        left.push(...notTaken);
        takesAny ||= notTaken.length < portion.length;
      } catch (error) {
        failure = error;
        if (!isAnswered(error)) break;
        if (portion.length > 1) waiting.unshift(...cut(portion, takesAny));
        else {
          const [row] = portion as [Row];
          left.push({ row, reason: error.message });
          add({ errors: 1, errorDetails: [{ local_id: row.local_id, error: error.message }] });
        }
        failures++;
        if (failures >= (takesAny ? MOST_FAILURES : MOST_WITHOUT_SUCCESS)) break;
      }
    }
    // After a slow failure there was no time to ask for one alone: it speaks for all that wait.
    if (!takesAny && left.length === 0 && isAnswered(failure))
      left.push({ row: rows[0]!, reason: failure.message });
    // Whether the server takes others is known only now.
    await settle(left, rows, takesAny);
    if (failure && !(takesAny && isAnswered(failure))) throw failure;
    return sum;
  };
}

/**
 * In halves, once the server is known to take anything; until then a single record asks it. Each time others stand in
 * front: always the same few could end every run.
 */
function cut<Row>(portion: Row[], takesAny: boolean): Row[][] {
  const first = Math.floor(Math.random() * portion.length);
  const turned = [...portion.slice(first), ...portion.slice(0, first)];
  const length = takesAny ? Math.ceil(portion.length / 2) : 1;
  return [turned.slice(0, length), turned.slice(length)];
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
