import { expect, test } from 'vitest';
import { runChargeStorm } from './storm.ts';

test('whatever becomes of the answers, no card is charged twice and no money moves unrecorded and untold', {
  timeout: 240_000,
}, async () => {
  const report = await runChargeStorm({ customers: 30 });
  expect(report).toMatchObject({ doubled: [], lost: [], unfounded: [] });
});
