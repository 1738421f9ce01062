/** The usual fields of an answer to a page. `error` is a Russian text for the cashier. */
export interface IpcResult {
  success: boolean;
  error?: string;
}

/** The list is always there, even after an error, so a page does not have to check for it. */
export type ListResult<Key extends string, Row> = IpcResult & Record<Key, Row[]>;

/** The value is null if it was not found, and also after an error. After an error `success` is false. */
export type SingleResult<Key extends string, Row> = IpcResult & Record<Key, Row | null>;

/**
 * Whether the answer tells for certain if the server has booked the record. An HTML page, another program's
 * JSON or a server error tells nothing: the record may be booked anyway.
 */
export function isConclusiveAnswer(status: number, answer: { success?: unknown }): boolean {
  return status < 500 && typeof answer.success === 'boolean';
}

/** The result of an upload or a sync. Each one fills only the counts that it knows. */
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

/** The text of a caught error, for the field `error` of an answer and for the log. */
export function errorText(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

/**
 * An object with unknown fields. Only the code that creates it and the code that reads it know the fields.
 */
export type UnknownRecord = Record<string, unknown>;

export function isRecord(value: unknown): value is UnknownRecord {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
