import { errorText } from '../../records/result.ts';
import type { UploadNotes } from '../../records/sale.ts';
import { steadyNow } from '../../steady-clock.ts';
import type { QueueName, UnbookedRecord } from '../../store/unbooked-records.ts';
import type { UploadedRecord } from '../../store/uploaded-record.ts';
import { ensureStored } from '../ensure-stored.ts';
import type { UploadHost } from './upload-queue.ts';

/** Presses in a row, or the quick loop after an outage, meet one and the same trouble. */
const MIN_COUNT_INTERVAL_MS = 20_000;
/** So long a server that takes nothing may recover: that says nothing about one record of many. */
const MAX_TROUBLE_MS = 30 * 60_000;
/** Between two answers the line may have been gone for hours, and nobody knows of any trouble. */
const MAX_GAP_MS = 60_000;
const RECORDS_PER_WRITE = 200;
const REFUSED_RETRY_DELAY_MS = 3_600_000;
/** A stuck record may have met a server in trouble after all, so this is no hour. */
const STUCK_RETRY_DELAY_MS = 5 * 60_000;

/** How long a record is not sent again. */
export function retryDelayOf({ row, refused }: UnbookedRecord<UploadNotes>): number {
  return refused ? REFUSED_RETRY_DELAY_MS : row.rejected_for_good ? STUCK_RETRY_DELAY_MS : 0;
}

/**
 * Notes which records the server has answered without taking them, once for each run of a queue. Such an answer counts at
 * once when the same run took others, or when it refuses the record for good; else only after half an hour of trouble, and
 * then for all that wait.
 */
export function createUnbookedTracker<Row extends UploadedRecord & UploadNotes>(
  host: UploadHost,
  queue: QueueName,
) {
  let countedAt = Number.NEGATIVE_INFINITY;
  let troubleMs = 0;

  return async (unbooked: UnbookedRecord<Row>[], unsent: Row[], hasBookedOthers: boolean): Promise<void> => {
    if (hasBookedOthers) troubleMs = 0;
    if (unbooked.length === 0) return;
    // A shop that refuses by name is not in trouble.
    const failed = unbooked.find(({ refused }) => !refused);
    const now = steadyNow();
    const passedMs = now - countedAt;
    const isCounted = passedMs >= MIN_COUNT_INTERVAL_MS;
    if (isCounted) {
      countedAt = now;
      // A stuck record tells of itself alone: while no other waits, what was known of the server grows old.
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
        countsAsError: isCounted && Boolean(hasBookedOthers || isTroubleTooLong || answer.refused),
      }))
      .filter(
        ({ row, countsAsError, refused }) => countsAsError || !row.reject_reason || refused !== row.refused,
      );
    try {
      // Thousands at once would keep the database from whoever sells.
      for (let at = 0; at < answers.length; at += RECORDS_PER_WRITE)
        await ensureStored(host.database.markNotTaken(queue, answers.slice(at, at + RECORDS_PER_WRITE)));
    } catch (error) {
      // They wait on, and the next run tells it again.
      console.error('Ответ сервера о записях не записан:', errorText(error));
    }
  };
}
