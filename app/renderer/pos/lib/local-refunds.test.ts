/*
 * Checks which id decides when a sale is matched with a stored refund. In two rows the paper
 * number agrees but a more reliable id differs, so the refund must not be found.
 */
import { expect, test } from 'vitest';
import { findRefundIn, type SaleIds } from './local-refunds.ts';

test.each<[string, SaleIds, object, boolean]>([
  [
    'the server’s id, whatever its paper says',
    { serverId: 5, number: '10005' },
    { original_sale_id: 5, original_receipt: 'OFF-1' },
    true,
  ],
  [
    'no number that was given again',
    { serverId: 6, number: '10005' },
    { original_sale_id: 5, original_receipt: '10005' },
    false,
  ],
  [
    'its operation, fiscal or not',
    { operationId: 'OP-1', number: '10005' },
    { original_operation_id: 'OP-1#ofd', original_receipt: 'OFF-1' },
    true,
  ],
  [
    'no other operation',
    { operationId: 'OP-2', number: 'OFF-1' },
    { original_operation_id: 'OP-1', original_receipt: 'OFF-1' },
    false,
  ],
  ['its number alone', { serverId: 5, number: 'OFF-1' }, { original_receipt: 'OFF-1' }, true],
  ['no missing number', { serverId: 5 }, { original_operation_id: 'OP-1' }, false],
])('the refund of a sale is found by %s', (_, names, refund, isFound) => {
  // In the last row both numbers are missing. As text both would be "undefined" and equal, so a
  // sale without a number must never match.
  expect(Boolean(findRefundIn([{ local_id: 'REF-1', items: [], ...refund }], names))).toBe(isFound);
});
