import { posNetErrKind, posWaitNote } from '../pos-core/index.ts';

/** In milliseconds. If the last failure is older than this, the connection was good before the sale. */
const GOOD_LINK_MS = 120_000;

let _posSaleSentAt = 0;

export function startAnswerTimer(): void {
  _posSaleSentAt = Date.now();
}

export function stopAnswerTimer(): void {
  _posSaleSentAt = 0;
}

/**
 * Counts a sale that is stored on the till because the server gave no usable answer. The counters also show
 * how long the till has waited, and which kind of failure it was.
 */
export function _posNoteSaleLocal(error: unknown): void {
  const sentAt = _posSaleSentAt;
  stopAnswerTimer();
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
