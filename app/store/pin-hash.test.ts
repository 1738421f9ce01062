import { expect, test } from 'vitest';
import { hashPin } from '../../practice-shop/pins.ts';
import { pinMatches } from './pin-hash.ts';

test('a hash matches its own PIN and no other', async () => {
  const hash = hashPin('4821');
  expect(await pinMatches('4821', hash)).toBe(true);
  expect(await pinMatches('4822', hash)).toBe(false);
});

test.each([null, undefined, '', '4821', 'md5$x$y$z$c2FsdA==$a2V5'])(
  'no PIN matches the hash %j',
  async (hash) => {
    expect(await pinMatches('4821', hash)).toBe(false);
  },
);
