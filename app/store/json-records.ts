import { isRecord } from '../records/result.ts';

export type Fields = Record<string, unknown>;

/** What a column of JSON holds, or undefined: the disk can spoil a text and leave the file around it sound. */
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

/** The rows whose `record` can be read, each with it in the place of its text. */
export function rowsWithReadableRecords<Item, Row extends { record: string } = { record: string }>(
  rows: Row[],
): (Omit<Row, 'record'> & { record: Item })[] {
  return rows.flatMap((row) => {
    const record = readRecord<Item>(row.record);
    return record ? [{ ...row, record }] : [];
  });
}
