import { setImmediate as nextTurn } from 'node:timers/promises';

/**
 * A list of a server's answer that nobody has read yet: its JSON as it came, cut into lists of some hundred
 * rows. The host passes a catalogue on like this, because reading it would stop the scanner and the sale
 * screen. To another thread the bytes move; they are then gone here.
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

/** The rows piece by piece; after each, whoever else waits for this thread gets his turn. */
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
