/**
 * Creates the operation id of a sale, by which the server books it only once, and the receipt number of a
 * sale that is stored on the till.
 */
import type { CartLine } from '../../globals.ts';

export function getCartHash(lines: CartLine[]): string {
  return lines
    .map((line) => `${line.product_id}:${line.quantity}:${line.price}`)
    .sort()
    .join('|');
}

/** For example OP-261226-143005-k3x9pa. The date is in UTC, the time is the till's local time. */
export function generateOperationId(now: Date): string {
  const time = now.toTimeString().slice(0, 8).replaceAll(':', '');
  return `OP-${utcDay(now)}-${time}-${Math.random().toString(36).slice(2, 8)}`;
}

/**
 * For example OFF-261226-123456, with the last six digits of the clock. If the number is already taken, the
 * host uses the next free one.
 */
export function localReceiptNumber(now: Date): string {
  return `OFF-${utcDay(now)}-${String(now.getTime()).slice(-6)}`;
}

function utcDay(date: Date): string {
  return date.toISOString().slice(2, 10).replaceAll('-', '');
}
