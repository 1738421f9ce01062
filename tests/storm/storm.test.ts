import { expect, test } from 'vitest';
import { runStorm } from './storm.ts';

test('whatever dies, no record of money is lost or booked twice', { timeout: 180_000 }, async () => {
  const report = await runStorm({ sales: 200 });
  expect(report).toMatchObject({ lost: [], doubled: [], wrongStock: [], wrongDebts: [] });
});
