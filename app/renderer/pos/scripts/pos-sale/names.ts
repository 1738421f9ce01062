/** The names of a sale: the server's key against doubles, and the receipt number of a sale kept on this computer. */
import type { CartLine } from '../../globals.ts';

export function getCartHash(lines: CartLine[]): string {
  return lines
    .map((line) => `${line.product_id}:${line.quantity}:${line.price}`)
    .sort()
    .join('|');
}

/** OP-261226-143005-k3x9pa; the day is that of the UTC clock, the time that of the till. */
export function generateOperationId(now: Date): string {
  const time = now.toTimeString().slice(0, 8).replaceAll(':', '');
  return `OP-${utcDay(now)}-${time}-${Math.random().toString(36).slice(2, 8)}`;
}

/** OFF-261226-123456, from the clock's last six digits. The host gives the next free one when it is taken. */
export function localReceiptNumber(now: Date): string {
  return `OFF-${utcDay(now)}-${String(now.getTime()).slice(-6)}`;
}

function utcDay(date: Date): string {
  return date.toISOString().slice(2, 10).replaceAll('-', '');
}
