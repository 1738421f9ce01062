import { expect, test } from 'vitest';
import { hashPin, pinMatches } from './pin-hash.ts';

test('only the PIN itself matches, and equal PINs have different hashes', async () => {
  const hash = await hashPin('4821');
  expect(hash).toMatch(/^scrypt\$16384\$8\$1\$/);
  expect(await hashPin('4821')).not.toBe(hash);
  expect(await pinMatches('4821', hash)).toBe(true);
  expect(await pinMatches('4822', hash)).toBe(false);
});

test.each([null, undefined, '', '4821', 'md5$x$y$z$c2FsdA==$a2V5'])(
  'no PIN matches the hash %j',
  async (hash) => {
    expect(await pinMatches('4821', hash)).toBe(false);
  },
);
