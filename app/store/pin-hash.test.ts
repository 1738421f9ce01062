/*
 * Checks that `pinMatches` accepts hashes from both the till and the practice shop, and answers
 * false for unusable ones instead of throwing.
 */
import { expect, test } from 'vitest';
import { hashPin as hashPinInShop } from '../../practice-shop/pins.ts';
import { hashPin, pinMatches } from './pin-hash.ts';

test.each([hashPinInShop, hashPin])('a hash matches its own PIN and no other', async (hashWith) => {
  const hash = await hashWith('4821');
  expect(await pinMatches('4821', hash)).toBe(true);
  expect(await pinMatches('4822', hash)).toBe(false);
  // Only one byte of this key is left, so every 256th PIN would match it.
  expect(await pinMatches('4821', hash.replace(/(?<=\$..)[^$]+$/, ''))).toBe(false);
});

/**
 * Long enough for `isReadableHash`, so the cases below fail for other reasons. With N = 3,
 * `scrypt` itself refuses, as N must be a power of two.
 */
const key = 'a2V5'.repeat(10);

test.each([
  null,
  undefined,
  '',
  4821,
  '4821',
  `md5$16384$8$1$c2FsdA==$${key}`,
  `scrypt$?$8$1$c2FsdA==$${key}`,
  `scrypt$3$8$1$c2FsdA==$${key}`,
  'scrypt$16384$8$1$c2FsdA==$',
  'scrypt$16384$8$1$c2FsdA==$?',
])('no PIN matches the hash %j', async (hash) => {
  expect(await pinMatches('4821', hash)).toBe(false);
});
