import { errorText } from '../../records/result.ts';
import type { UploadNotes } from '../../records/sale.ts';
import { steadyNow } from '../../steady-clock.ts';
import type { QueueName, UnbookedRecord } from '../../store/unbooked-records.ts';
import type { UploadedRecord } from '../../store/uploaded-record.ts';
import { ensureStored } from '../ensure-stored.ts';
import type { UploadHost } from './upload-queue.ts';

/**
 * Failures within this time count as one. The cashier may have tried several times in a row, and the fast
 * upload after an outage repeats quickly. The cause is the same each time.
 */
const MIN_COUNT_INTERVAL_MS = 20_000;
/**
 * If the server books nothing at all, it has this time to recover. Until then, its failures say nothing about
 * a single record.
 */
const MAX_TROUBLE_MS = 30 * 60_000;
/**
 * The time between two failures counts as trouble only up to this limit, because the till may have been
 * offline for hours in between.
 */
const MAX_GAP_MS = 60_000;
const RECORDS_PER_WRITE = 200;
const REFUSED_RETRY_DELAY_MS = 3_600_000;
/** Shorter than for refused records, because the cause may have been a server in trouble. */
const STUCK_RETRY_DELAY_MS = 5 * 60_000;

/** How long the till waits before it sends this record again. */
export function retryDelayOf({ row, refused }: UnbookedRecord<UploadNotes>): number {
  return refused ? REFUSED_RETRY_DELAY_MS : row.rejected_for_good ? STUCK_RETRY_DELAY_MS : 0;
}

/**
 * Notes which records the server has not booked. Call the returned function once after each run of an upload
 * queue. If the server has refused a record, or has booked other records in the same run, this counts as an
 * error of the record. The upload can also set `countsAsError` itself. Otherwise the server itself may be in
 * trouble. Only after half an hour of trouble, a failure counts as an error of every unsent record.
 */
export function createUnbookedTracker<Row extends UploadedRecord & UploadNotes>(
  host: UploadHost,
  queue: QueueName,
) {
  let countedAt = Number.NEGATIVE_INFINITY;

  return async (unbooked: UnbookedRecord<Row>[], unsent: Row[], hasBookedOthers: boolean): Promise<void> => {
    // This time is stored. Otherwise a cashier who restarts the till again and again could never close the
    // shift.
    const storedTroubleMs = await host.database.getServerTrouble(queue).catch(() => 0);
    let troubleMs = hasBookedOthers ? 0 : storedTroubleMs;
    // A refusal of a certain record does not mean that the server is in trouble.
    const failed = unbooked.find(({ refused }) => !refused);
    const now = steadyNow();
    const passedMs = now - countedAt;
    const isCounted = unbooked.length > 0 && passedMs >= MIN_COUNT_INTERVAL_MS;
    if (isCounted) {
      countedAt = now;
      // If only stuck records are unsent, a failure says nothing about the server, so `troubleMs` shrinks.
      const hasUnstuckRecords = unsent.some((row) => !row.rejected_for_good);
      if (failed)
        troubleMs = hasUnstuckRecords
          ? troubleMs + Math.min(passedMs, MAX_GAP_MS)
          : Math.max(0, troubleMs - passedMs);
    }
    const isTroubleTooLong = failed && troubleMs >= MAX_TROUBLE_MS;
    const unbookedRows = new Set(unbooked.map(({ row }) => row));
    const otherRows = isTroubleTooLong
      ? unsent.filter((row) => !unbookedRows.has(row) && !row.rejected_for_good)
      : [];
    const all: UnbookedRecord<Row>[] = [
      ...unbooked,
      ...otherRows.map((row) => ({ row, reason: failed!.reason })),
    ];
    const answers = all
      .map((answer) => ({
        ...answer,
        countsAsError:
          isCounted && Boolean(hasBookedOthers || isTroubleTooLong || answer.refused || answer.countsAsError),
      }))
      .filter(
        ({ row, countsAsError, refused }) => countsAsError || !row.reject_reason || refused !== row.refused,
      );
    try {
      if (troubleMs !== storedTroubleMs) await host.database.saveServerTrouble(queue, troubleMs);
      // Write the notes in portions. Thousands in one step would block the database, and the cashier could
      // not sell.
      for (let at = 0; at < answers.length; at += RECORDS_PER_WRITE)
        await ensureStored(host.database.markNotTaken(queue, answers.slice(at, at + RECORDS_PER_WRITE)));
    } catch (error) {
      // The records stay unsent, and the next run notes the failures again.
      console.error('Ответ сервера о записях не записан:', errorText(error));
    }
  };
}
