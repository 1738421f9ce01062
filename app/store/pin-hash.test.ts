import { expect, test } from 'vitest';
import { hashPin as hashOfTheShop } from '../../practice-shop/pins.ts';
import { hashPin, pinMatches } from './pin-hash.ts';

test.each([hashPin, hashOfTheShop])('only the PIN itself matches its hash', async (hashOf) => {
  const hash = await hashOf('4821');
  expect(await hashOf('4821')).not.toBe(hash);
  expect(await pinMatches('4821', hash)).toBe(true);
  expect(await pinMatches('4822', hash)).toBe(false);
});

test.each([null, undefined, '', '4821', 'md5$x$y$z$c2FsdA==$a2V5'])(
  'no PIN matches the hash %j',
  async (hash) => {
    expect(await pinMatches('4821', hash)).toBe(false);
  },
);
