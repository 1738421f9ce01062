import { isRecord } from '../records/result.ts';

export type Fields = Record<string, unknown>;

/**
 * The value of a JSON column, or undefined if its text is damaged. The disk can damage a single text while
 * the rest of the file stays readable.
 */
export function readJson(text: unknown): unknown {
  try {
    return typeof text === 'string' ? JSON.parse(text) : undefined;
  } catch {
    return undefined;
  }
}

export function readRecord<Item = Fields>(text: unknown): Item | null {
  const value = readJson(text);
  return isRecord(value) ? (value as Item) : null;
}

/** The rows whose `record` can be read, with the parsed record in place of its text. */
export function rowsWithReadableRecords<Item, Row extends { record: string } = { record: string }>(
  rows: Row[],
): (Omit<Row, 'record'> & { record: Item })[] {
  return rows.flatMap((row) => {
    const record = readRecord<Item>(row.record);
    return record ? [{ ...row, record }] : [];
  });
}
