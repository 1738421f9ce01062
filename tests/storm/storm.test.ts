import { expect, test } from 'vitest';
import { storm } from './storm.ts';

test('whatever dies, no sale or refund is lost or booked twice', async () => {
  const report = await storm({ sales: 300 });
  expect(report).toMatchObject({ lost: [], strange: [], wrongStock: [] });
});
