/*
 * Runs a storm of at least 30 customers and expects empty lists of doubled, lost and unfounded
 * charges.
 */
import { expect, test } from 'vitest';
import { runChargeStorm } from './storm.ts';

test('whatever happens to the answers, no card is charged twice, and moved money is always recorded or reported', {
  timeout: 240_000,
}, async () => {
  const report = await runChargeStorm({ customers: 30 });
  expect(report).toMatchObject({ doubled: [], lost: [], unfounded: [] });
});
