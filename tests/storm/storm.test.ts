/*
 * Runs a storm of at least 200 sales and expects all four lists of errors to be empty.
 */
import { expect, test } from 'vitest';
import { runStorm } from './storm.ts';

test('whatever dies, no sale, refund or repayment is lost or booked twice', {
  timeout: 180_000,
}, async () => {
  const report = await runStorm({ sales: 200 });
  expect(report).toMatchObject({ lost: [], doubled: [], wrongStock: [], wrongDebts: [] });
});
