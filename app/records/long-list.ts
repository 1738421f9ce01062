import { setImmediate as nextTurn } from 'node:timers/promises';

/**
 * A list of a server's answer that nobody has read yet: its JSON as it came, cut into lists of some hundred
 * rows. The host passes a catalogue on like this, because reading it would stop the scanner and the sale
 * screen. To another thread the bytes move; they are then gone here.
 */
export interface UnreadList {
  unread: Uint8Array<ArrayBuffer>[];
}

export type LongList<Row> = Row[] | UnreadList;

const ROWS_A_TURN = 1000;
const text = new TextDecoder();

export function isUnread(value: unknown): value is UnreadList {
  return typeof value === 'object' && value !== null && 'unread' in value;
}

/** The rows piece by piece; after each, whoever else waits for this thread gets his turn. */
export async function* inTurns<Row>(list: LongList<Row>): AsyncGenerator<Row[]> {
  for (const rows of isUnread(list) ? read<Row>(list) : pieces(list)) {
    yield rows;
    await nextTurn();
  }
}

function* read<Row>({ unread }: UnreadList): Generator<Row[]> {
  for (const piece of unread) yield JSON.parse(text.decode(piece));
}

function* pieces<Row>(rows: Row[]): Generator<Row[]> {
  for (let at = 0; at < rows.length; at += ROWS_A_TURN) yield rows.slice(at, at + ROWS_A_TURN);
}
