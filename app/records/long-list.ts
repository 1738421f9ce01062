import { setImmediate as nextTurn } from 'node:timers/promises';

/**
 * A list from a server's answer that is not parsed yet: its JSON text, cut into lists of some hundred rows.
 * The host passes the catalogue on in this form, because parsing it would block the scanner and the sale.
 * When the list goes to another thread, its bytes are moved and no longer exist here.
 */
export interface UnparsedList {
  jsonParts: Uint8Array<ArrayBuffer>[];
}

export type LongList<Row> = Row[] | UnparsedList;

const ROWS_PER_BATCH = 1000;
const textDecoder = new TextDecoder();

export function isUnparsedList(value: unknown): value is UnparsedList {
  return typeof value === 'object' && value !== null && 'jsonParts' in value;
}

/** Returns the rows in batches. After each batch, other work on this thread gets a turn. */
export async function* readInBatches<Row>(list: LongList<Row>): AsyncGenerator<Row[]> {
  for (const rows of isUnparsedList(list) ? parseParts<Row>(list) : splitIntoBatches(list)) {
    yield rows;
    await nextTurn();
  }
}

function* parseParts<Row>({ jsonParts }: UnparsedList): Generator<Row[]> {
  for (const piece of jsonParts) yield JSON.parse(textDecoder.decode(piece));
}

function* splitIntoBatches<Row>(rows: Row[]): Generator<Row[]> {
  for (let at = 0; at < rows.length; at += ROWS_PER_BATCH) yield rows.slice(at, at + ROWS_PER_BATCH);
}
