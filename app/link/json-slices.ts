import { setImmediate as nextTurn } from 'node:timers/promises';

/** Parsing this much takes about a millisecond. */
const SLICE_LENGTH = 64 * 1024;
const TURN_MS = 5;

const [QUOTE, COMMA, BACKSLASH, OPEN_LIST, CLOSE_LIST, OPEN_RECORD, CLOSE_RECORD] = Buffer.from('",\\[]{}');

/**
 * `JSON.parse` for a catalogue of tens of megabytes, given in the pieces in which it arrived: parsed in one
 * go, it would stop the scanner and the sale screen for a third of a second. The outermost lists are read
 * slice by slice with pauses in between; the small rest around them, in which each list has left its
 * number, is read at the end.
 */
export async function parseInSlices(chunks: Iterable<Uint8Array>): Promise<unknown> {
  const decoder = new TextDecoder();
  const lists: unknown[][] = [];
  let rest = '';
  let slice = '';
  let depth = 0;
  let listDepth = 0;
  let inText = false;
  let escaped = false;
  let turnStart = performance.now();

  function readSlice(): void {
    lists.at(-1)!.push(...JSON.parse(`[${slice}]`));
    slice = '';
  }

  for (const chunk of chunks) {
    let from = 0;
    const take = (to: number) => {
      slice += decoder.decode(chunk.subarray(from, to), { stream: true });
      from = to;
    };
    for (let at = 0; at < chunk.length; at++) {
      const byte = chunk[at];
      if (inText) {
        if (escaped) escaped = false;
        else if (byte === BACKSLASH) escaped = true;
        else if (byte === QUOTE) inText = false;
      } else if (byte === QUOTE) {
        inText = true;
      } else if (byte === OPEN_LIST || byte === OPEN_RECORD) {
        depth++;
        if (byte === OPEN_RECORD || listDepth > 0) continue;
        listDepth = depth;
        take(at + 1);
        rest += slice + lists.length;
        slice = '';
        lists.push([]);
      } else if (byte === CLOSE_LIST || byte === CLOSE_RECORD) {
        if (depth === listDepth) {
          take(at);
          readSlice();
          listDepth = 0;
        }
        depth--;
      } else if (byte === COMMA && depth === listDepth && slice.length + at - from >= SLICE_LENGTH) {
        take(at);
        readSlice();
        from++;
      }
    }
    take(chunk.length);
    if (performance.now() - turnStart < TURN_MS) continue;
    await nextTurn();
    turnStart = performance.now();
  }
  return putBack(JSON.parse(rest + slice), lists);
}

function putBack(value: unknown, lists: unknown[][]): unknown {
  if (Array.isArray(value)) return lists[value[0]];
  if (typeof value !== 'object' || value === null) return value;
  const record = value as Record<string, unknown>;
  for (const [key, field] of Object.entries(record)) record[key] = putBack(field, lists);
  return record;
}
