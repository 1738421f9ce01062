import { setImmediate as nextTurn } from 'node:timers/promises';
import { readInBatches, type UnparsedList } from '../records/long-list.ts';

/** In bytes. Parsing this much takes about a millisecond. */
const SLICE_LENGTH = 64 * 1024;
const TURN_MS = 2;

const [QUOTE, COMMA, BACKSLASH, OPEN_LIST, CLOSE_LIST, OPEN_RECORD, CLOSE_RECORD] = Buffer.from('",\\[]{}');

/**
 * Parses an answer of tens of megabytes in small steps. `JSON.parse` alone would block the scanner and the
 * sale for a third of a second. In the text, each outermost list is replaced by its number, and the short
 * rest is parsed in one step. The lists are parsed in slices, with pauses in between. The list with the name
 * `unparsedList` is not parsed.
 */
export async function parseInSlices(chunks: Iterable<Uint8Array>, unparsedList?: string): Promise<unknown> {
  const lists: UnparsedList[] = [];
  const rest: Uint8Array[] = [];
  let slice: Uint8Array[] = [];
  let sliceLength = 0;
  let depth = 0;
  let listDepth = 0;
  let inText = false;
  let escaped = false;
  let turnStart = performance.now();

  function endSlice(): void {
    if (sliceLength === 0) return;
    lists.at(-1)!.jsonParts.push(toJsonList(slice, sliceLength));
    slice = [];
    sliceLength = 0;
  }

  for (const chunk of chunks) {
    let from = 0;
    const takeUntil = (to: number) => {
      const part = chunk.subarray(from, to);
      from = to;
      if (listDepth === 0) {
        rest.push(part);
      } else {
        slice.push(part);
        sliceLength += part.length;
      }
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
        takeUntil(at + 1);
        rest.push(Buffer.from(String(lists.length)));
        lists.push({ jsonParts: [] });
        listDepth = depth;
      } else if (byte === CLOSE_LIST || byte === CLOSE_RECORD) {
        if (depth === listDepth) {
          takeUntil(at);
          endSlice();
          listDepth = 0;
        }
        depth--;
      } else if (byte === COMMA && depth === listDepth && sliceLength + at - from >= SLICE_LENGTH) {
        takeUntil(at);
        endSlice();
        from++;
      }
    }
    takeUntil(chunk.length);
    if (performance.now() - turnStart < TURN_MS) continue;
    await nextTurn();
    turnStart = performance.now();
  }

  const answer = JSON.parse(new TextDecoder().decode(Buffer.concat(rest)));
  const unparsedIndex: unknown = unparsedList && answer?.[unparsedList]?.[0];
  const values: unknown[] = [];
  for (const [number, list] of lists.entries())
    values.push(number === unparsedIndex ? list : await readAllRows(list));
  return restoreLists(answer, values);
}

/** Copies a slice into memory of its own, as a complete JSON list. So it can be moved to another thread. */
function toJsonList(parts: Uint8Array[], length: number): Uint8Array<ArrayBuffer> {
  const list = new Uint8Array(length + 2);
  list[0] = OPEN_LIST!;
  let at = 1;
  for (const part of parts) {
    list.set(part, at);
    at += part.length;
  }
  list[at] = CLOSE_LIST!;
  return list;
}

async function readAllRows(list: UnparsedList): Promise<unknown[]> {
  const all: unknown[] = [];
  for await (const rows of readInBatches(list)) all.push(...rows);
  return all;
}

function restoreLists(value: unknown, lists: unknown[]): unknown {
  if (Array.isArray(value)) return lists[value[0]];
  if (typeof value !== 'object' || value === null) return value;
  const record = value as Record<string, unknown>;
  for (const [key, field] of Object.entries(record)) record[key] = restoreLists(field, lists);
  return record;
}
