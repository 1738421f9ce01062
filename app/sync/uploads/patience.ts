import { errorText } from '../../records/result.ts';
import type { UploadNotes } from '../../records/sale.ts';
import { steadyNow } from '../../steady-clock.ts';
import type { NotTaken, Queue } from '../../store/not-taken.ts';
import type { Uploaded } from '../../store/uploaded.ts';
import { stored } from '../stored.ts';
import type { UploadHost } from './queue.ts';

/** Presses in a row, or the quick loop after an outage, meet one and the same trouble. */
const APART_MS = 20_000;
/** So long a server that takes nothing may recover: that says nothing about one record of many. */
const TROUBLE_MS = 30 * 60_000;
/** Between two answers the line may have been gone for hours, and nobody knows of any trouble. */
const LONGEST_GAP_MS = 60_000;
const AT_ONCE = 200;
const REFUSED_REST_MS = 3_600_000;
/** A stuck record may have met a server in trouble after all, so this is no hour. */
const STUCK_REST_MS = 5 * 60_000;

/** How long a record is not sent again. */
export function restOf({ row, refused }: NotTaken<UploadNotes>): number {
  return refused ? REFUSED_REST_MS : row.rejected_for_good ? STUCK_REST_MS : 0;
}

/**
 * Notes which records the server has answered without taking them, once for each run of a queue. Such an answer counts at
 * once when the same run took others, or when it refuses the record for good; else only after half an hour of trouble, and
 * then for all that wait.
 */
export function createPatience<Row extends Uploaded & UploadNotes>(host: UploadHost, queue: Queue) {
  let countedAt = Number.NEGATIVE_INFINITY;
  let trouble = 0;

  return async (notTaken: NotTaken<Row>[], waiting: Row[], takesOthers: boolean): Promise<void> => {
    if (takesOthers) trouble = 0;
    if (notTaken.length === 0) return;
    // A shop that refuses by name is not in trouble.
    const failed = notTaken.find(({ refused }) => !refused);
    const now = steadyNow();
    const passed = now - countedAt;
    const isNew = passed >= APART_MS;
    if (isNew) {
      countedAt = now;
      // A stuck record tells of itself alone: while no other waits, what was known of the server grows old.
      const isKnown = waiting.some((row) => !row.rejected_for_good);
      if (failed)
        trouble = isKnown ? trouble + Math.min(passed, LONGEST_GAP_MS) : Math.max(0, trouble - passed);
    }
    const hadItsTime = failed && trouble >= TROUBLE_MS;
    const named = new Set(notTaken.map(({ row }) => row));
    const rest = hadItsTime ? waiting.filter((row) => !named.has(row) && !row.rejected_for_good) : [];
    const all: NotTaken<Row>[] = [...notTaken, ...rest.map((row) => ({ row, reason: failed!.reason }))];
    const answers = all
      .map((answer) => ({
        ...answer,
        counts: isNew && Boolean(takesOthers || hadItsTime || answer.refused),
      }))
      .filter(({ row, counts, refused }) => counts || !row.reject_reason || refused !== row.refused);
    try {
      // Thousands at once would keep the database from whoever sells.
      for (let at = 0; at < answers.length; at += AT_ONCE)
        await stored(host.database.markNotTaken(queue, answers.slice(at, at + AT_ONCE)));
    } catch (error) {
      // They wait on, and the next run tells it again.
      console.error('Ответ сервера о записях не записан:', errorText(error));
    }
  };
}
