import { posNetErrKind, posWaitNote } from '../pos-core/index.ts';

/** In milliseconds. A connection without a failure for this long counts as good. */
const GOOD_LINK_MS = 120_000;

let _posSaleSentAt = 0;

export function noteSaleSent(): void {
  _posSaleSentAt = Date.now();
}

export function noteSaleAnswered(): void {
  _posSaleSentAt = 0;
}

/**
 * Counts a sale that goes to the till's own database because the server gave no usable answer, by the time
 * that the till waited.
 */
export function _posNoteSaleLocal(error: unknown): void {
  const sentAt = _posSaleSentAt;
  noteSaleAnswered();
  if (!sentAt) return;
  const now = Date.now();
  const waited = now - sentAt;
  posWaitNote([
    'sale_local',
    waited < 1000 ? 'sale_w1' : waited < 3000 ? 'sale_w3' : waited < 4900 ? 'sale_w5' : 'sale_w5p',
    `sale_${posNetErrKind(error)}`,
    isOnline ? 'sale_online' : '',
    now - (window.posNetFailAt ?? 0) > GOOD_LINK_MS ? 'sale_cold' : '',
  ]);
}
