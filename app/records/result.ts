/** What every answer of the host carries: `error` is a Russian text that a cashier can read. */
export interface IpcResult {
  success: boolean;
  error?: string;
}

/** A list read always carries its list, so that a page never has to test for it. */
export type ListResult<Key extends string, Row> = IpcResult & Record<Key, Row[]>;

/** A single read answers null both for "not there" and, with `success` false, for a failure. */
export type SingleResult<Key extends string, Row> = IpcResult & Record<Key, Row | null>;

/**
 * Only the shop's own word tells whether it has booked a record. A page, a gateway's JSON, silence and a server in
 * trouble leave that open: what they did not take may be booked all the same.
 */
export function isConclusiveAnswer(status: number, answer: { success?: unknown }): boolean {
  return status < 500 && typeof answer.success === 'boolean';
}

/** The answer of a synchronisation step; each step adds the counts that it knows. */
export interface SyncResult extends IpcResult {
  count?: number;
  total?: number;
  synced?: number;
  errors?: number;
  errorDetails?: unknown[];
  deferred?: number;
  skipped?: boolean | string;
  inserted?: number;
  updated?: number;
  deleted?: number;
  [key: string]: unknown;
}

/** The text of whatever was thrown, for an answer's `error` and for the log. */
export function errorText(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

/** A record whose fields only its two ends know; the room that builds them gives it a type of its own. */
export type UnknownRecord = Record<string, unknown>;

export function isRecord(value: unknown): value is UnknownRecord {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
