import { openWindows } from '../../lib/windows.ts';
import { rulesOf } from './registry.ts';

const NOTICE_EVERY_MS = 1500;
const NOTICE =
  'Похоже, отсканирован штрихкод — сумма вернулась к прежней. Чтобы добавить товар, закройте окно';

let noticedAt = Number.NEGATIVE_INFINITY;

/** Over a number the cashier may believe that the scanned goods are in the receipt. */
export function tellIgnored(): void {
  const { number } = rulesOf(openWindows().at(-1)?.id);
  const now = performance.now();
  if (!number || now - noticedAt < NOTICE_EVERY_MS) return;
  noticedAt = now;
  window.showToast?.(number.notice ?? NOTICE, 'warning');
}
