/*
 * Compares the parser that works in slices with `JSON.parse`, for text that arrives in chunks of
 * different sizes. Further tests cover a list that is handed on unparsed, incomplete text, and the
 * pauses for other work.
 */
import { expect, it } from 'vitest';
import { readInBatches, type UnparsedList } from '../records/long-list.ts';
import { parseInSlices } from './json-slices.ts';

/**
 * The name has quotes, a comma, a backslash and brackets inside a text, where they must not count
 * as structure.
 */
const product = { name: 'Сок "Да-да", 1 л [\\]}', price: 450, parts: [[1], { ids: [] }], promo: null };

/** Cuts the text into pieces, also in the middle of letters, escape sequences and numbers. */
function* splitIntoChunks(json: string, size: number): Generator<Uint8Array> {
  const bytes = Buffer.from(json);
  for (let at = 0; at < bytes.length; at += size) yield bytes.subarray(at, at + size);
}

it.each([
  { success: true, refs: { goods: { data: [product, [], {}] } }, none: [], text: ',]"\\' },
  { success: true, products: Array(3_000).fill(product), ids: Array(40_000).fill(7), server_time: 'x' },
  [[1, 2], { list: [3] }],
  [],
  'a text',
])('the result is the same as from JSON.parse', async (value) => {
  // Size 1 puts a cut between any two bytes, so the parser must keep its whole state from chunk to
  // chunk.
  for (const size of [1, 7, 65_536]) {
    expect(await parseInSlices(splitIntoChunks(JSON.stringify(value), size))).toEqual(value);
  }
});

it('the named list is not parsed, but cut into pieces with whole rows', async () => {
  // `parts.products` has the same name but lies deeper, so it must be parsed as usual.
  const answer = { success: true, products: Array(3_000).fill(product), parts: { products: [1] }, none: [] };
  const json = [...splitIntoChunks(JSON.stringify(answer), 65_536)];
  const { products, ...rest } = (await parseInSlices(json, 'products')) as { products: UnparsedList };
  expect(rest).toEqual({ success: true, parts: { products: [1] }, none: [] });
  expect(products.jsonParts.length).toBeGreaterThan(3);
  const rows: unknown[] = [];
  for await (const some of readInBatches(products)) rows.push(...some);
  expect(rows).toEqual(answer.products);
  // An empty list has no parts at all, not one part with `[]`.
  expect(await parseInSlices(json, 'none')).toEqual({ ...answer, none: { jsonParts: [] } });
});

it('incomplete JSON is an error', async () => {
  const json = JSON.stringify({ success: true, products: Array(3_000).fill(product) });
  // The cuts remove the last `}`, then also the `]` of the list, and finally end the text among
  // the products.
  for (const length of [json.length - 1, json.length - 2, 200_000]) {
    await expect(parseInSlices(splitIntoChunks(json.slice(0, length), 65_536))).rejects.toThrow(SyntaxError);
  }
});

it('other work goes on while a whole catalogue is parsed', async () => {
  let turns = 0;
  // The timer can count only while the parser pauses.
  const timer = setInterval(() => turns++);
  await parseInSlices(splitIntoChunks(JSON.stringify({ products: Array(100_000).fill(product) }), 65_536));
  clearInterval(timer);
  expect(turns).toBeGreaterThan(5);
});
