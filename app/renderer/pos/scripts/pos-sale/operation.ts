/** The names of a sale: the server's key against doubles, and the receipt number of a sale kept on this computer. */

import type { CartLine } from '../../globals.ts';
import { orphanCharge } from './charge-memory.ts';
import { dropGivenUpSale } from './kept.ts';

let _lastOperationId: string | null = null;
let _lastCartHash: string | null = null;

/**
 * The same id while the same goods are paid for: an attempt whose answer was lost may have been recorded, and the
 * server knows the next one by it.
 */
export function getOperationId(): string {
  const hash = getCartHash(cart);
  if (hash === _lastCartHash && _lastOperationId) return _lastOperationId;
  _lastCartHash = hash;
  _lastOperationId = generateOperationId(new Date());
  orphanCharge();
  window.terminalCartChanged?.();
  return _lastOperationId;
}

/** These lines were already sent under this id, by a page that is gone. */
export function adoptOperation(id: string, lines: CartLine[]): void {
  _lastOperationId = id;
  _lastCartHash = getCartHash(lines);
}

/** With the end of a receipt, sold or emptied: the next customer may buy the same. */
export function forgetOperation(): void {
  _lastOperationId = null;
  _lastCartHash = null;
  orphanCharge();
  dropGivenUpSale();
}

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
