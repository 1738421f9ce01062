import type { Host, ServerAnswer } from '../../host.ts';
import { errorText, type SyncResult } from '../../records/result.ts';
import type { UploadNotes } from '../../records/sale.ts';
import { httpStatus, isNotJson, isSuccess } from '../../server/answer.ts';
import { askServer } from '../../server/ask-server.ts';
import type { UnbookedRecord } from '../../store/unbooked-records.ts';

export type UploadHost = Pick<Host, 'state' | 'config' | 'http' | 'database' | 'telemetry' | 'sync'>;

/**
 * The server has answered, but has not reported a success: an error page, a refusal, or an answer in another
 * form.
 */
export class UnbookedError extends Error {
  readonly answer: ServerAnswer;
  constructor(answer: ServerAnswer) {
    super(describeAnswer(answer));
    this.answer = answer;
  }
}

/**
 * Whether the server's answer is about the records of the request. An ended session, a busy server, a
 * time-out or a lost connection says nothing about them. `createUnbookedTracker` decides what the answer
 * means for a single record.
 */
export function isAnswerAboutRecords(error: unknown): error is UnbookedError {
  return error instanceof UnbookedError && ![401, 408, 429].includes(httpStatus(error.answer));
}

interface Queue<Row> {
  path: string;
  /** The name of this upload in telemetry. Without a name, failures are not reported. */
  stage?: string;
  read: () => Promise<Row[]>;
  /**
   * Sends the rows and marks those that the server has booked. The next upload sends the unmarked rows again.
   */
  send: (rows: Row[]) => Promise<SyncResult>;
}

/** Uploads a queue once. It never throws, and sends no request for an empty queue. */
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

/** Sends records to the server. Throws an `UnbookedError` if the server does not report a success. */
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

/** The record without the till's own notes about its earlier uploads. */
export function withoutUploadNotes<Row extends UploadNotes>(record: Row): Omit<Row, keyof UploadNotes> {
  const { reject_reason, rejected_at, errors, refused, rejected_for_good, ...made } = record;
  return made;
}

/** The numbers of booked and failed records that the server gives for a whole request. */
export function toSyncResult(answer: ServerAnswer): SyncResult {
  return { success: true, synced: answer.synced_count ?? 0, errors: answer.errors_count ?? 0 };
}

/**
 * Finds the sent row for each entry in the server's list. An entry names its row by a number or by a text.
 * Entries for other rows are ignored: these rows were not sent, and must not be marked as sent.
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

/** The rows of a request that the server has not booked, each with the server's reason. */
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

/** Reports unsent records that could not be read. If no page can pass the report on, it is sent later. */
export async function reportUnreadableRecords(host: UploadHost): Promise<void> {
  const note = host.telemetry.isHeard() && (await host.database.getAndClearSetAside().catch(() => null));
  if (!note) return;
  host.telemetry.trackDebugEvent('pos.sync.failed', {
    stage: 'unreadable_records',
    error: 'Нечитаемые записи отложены и не отправлены',
    ...note,
  });
}
