import type { Host, ServerAnswer } from '../../host.ts';
import { errorText, type SyncResult } from '../../records/result.ts';
import type { UploadNotes } from '../../records/sale.ts';
import { httpStatus, isNotJson, isSuccess } from '../../server/answer.ts';
import { askServer } from '../../server/ask-server.ts';
import type { UnbookedRecord } from '../../store/unbooked-records.ts';

export type UploadHost = Pick<Host, 'state' | 'config' | 'http' | 'database' | 'telemetry' | 'sync'>;

/** The server answered, but did not take the records: an error page, a refusal, an answer in another form. */
export class UnbookedError extends Error {
  readonly answer: ServerAnswer;
  constructor(answer: ServerAnswer) {
    super(describeAnswer(answer));
    this.answer = answer;
  }
}

/**
 * An answer about these very records. An ended session, a busy server, a time-out or a lost line tell nothing of
 * them. What they tell of one record is decided by `createUnbookedTracker`.
 */
export function isAnswerAboutRecords(error: unknown): error is UnbookedError {
  return error instanceof UnbookedError && ![401, 408, 429].includes(httpStatus(error.answer));
}

interface Queue<Row> {
  path: string;
  /** Names the upload in telemetry; the small logs go without. */
  stage?: string;
  read: () => Promise<Row[]>;
  /** Sends the rows and marks what the server took. What is not marked goes again with the next upload. */
  send: (rows: Row[]) => Promise<SyncResult>;
}

/** One upload of a queue: never an exception, and no request for an empty queue. */
export async function uploadQueue<Row>(host: UploadHost, queue: Queue<Row>): Promise<SyncResult> {
  try {
    const rows = await queue.read();
    return rows.length === 0 ? { success: true, synced: 0 } : await queue.send(rows);
  } catch (error) {
    console.error('Ошибка отправки', queue.path, errorText(error));
    if (queue.stage && !(error instanceof UnbookedError)) {
      host.telemetry.trackSyncError(queue.stage, queue.path, error);
    }
    return { success: false, error: errorText(error) };
  }
}

/** Posts records; returns only when the server says that it did its work. */
export async function sendRecords(
  host: UploadHost,
  path: string,
  body: unknown,
  timeout?: number,
): Promise<ServerAnswer> {
  const answer = await askServer(host, path, { body, timeout });
  if (!isSuccess(answer)) throw new UnbookedError(answer);
  return answer;
}

function describeAnswer(answer: ServerAnswer): string {
  const status = `HTTP ${httpStatus(answer) || '?'}`;
  if (isNotJson(answer)) return `${status} (ответ не JSON)`;
  const reason = answer.error || answer.detail;
  if (!reason) return status;
  return `${status}: ${typeof reason === 'string' ? reason : JSON.stringify(reason)}`.slice(0, 200);
}

/** The record without this till's own notes on its earlier uploads. */
export function withoutUploadNotes<Row extends UploadNotes>(record: Row): Omit<Row, keyof UploadNotes> {
  const { reject_reason, rejected_at, errors, refused, rejected_for_good, ...made } = record;
  return made;
}

/** The counts that the server gives for a whole batch. */
export function batchResult(answer: ServerAnswer): SyncResult {
  return { success: true, synced: answer.synced_count ?? 0, errors: answer.errors_count ?? 0 };
}

/**
 * Each entry of the server's list with the row of this request that it names, by a number or by a text. What
 * it names beyond these was never sent, and must not count as done.
 */
export function matchRowsToEntries<Row extends { local_id: number | string }>(
  sent: Row[],
  entries: unknown,
): [row: Row, entry: ServerAnswer][] {
  const rows = new Map(sent.map((row) => [String(row.local_id), row]));
  return (Array.isArray(entries) ? entries : []).flatMap((entry) => {
    const row = rows.get(String(entry?.local_id ?? entry));
    return row ? [[row, entry]] : [];
  });
}

/** The rows of a request that the server did not take, each with what it says of them. */
export function unbookedRecordsOf<Row extends { local_id: number | string }>(
  sent: Row[],
  answer: ServerAnswer,
  defaultReason: string,
): UnbookedRecord<Row>[] {
  const booked = new Set(matchRowsToEntries(sent, answer.synced).map(([row]) => row));
  const errors = new Map(matchRowsToEntries(sent, answer.errors));
  return sent
    .filter((row) => !booked.has(row))
    .map((row) => {
      const { error, retry } = errors.get(row) ?? {};
      const reason = String(error || defaultReason).slice(0, 300);
      return { row, reason, refused: retry === 'rare' };
    });
}

/** Waiting records that could not be read. */
export async function reportUnreadableRecords(host: UploadHost): Promise<void> {
  const note = host.telemetry.isHeard() && (await host.database.getAndClearSetAside().catch(() => null));
  if (!note) return;
  host.telemetry.trackDebugEvent('pos.sync.failed', {
    stage: 'unreadable_records',
    error: 'Нечитаемые записи отложены и не отправлены',
    ...note,
  });
}
