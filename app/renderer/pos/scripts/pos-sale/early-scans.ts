/**
 * While a sale waits for its answer the cashier already scans for the next customer. The payment window lies over
 * the search then, and closes whenever the answer comes, be it in the middle of a code: so the codes are kept here
 * until the receipt is free.
 */

import { isDesktop } from '../../lib/context.ts';
import { find } from '../../lib/dom.ts';
import { isCharacter, take } from '../../lib/keys.ts';
import { isOpen, openWindows } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';
import { posDeliverScannedCode } from '../pos-keys/index.ts';
import { _clearPosSearchInput } from '../pos-search/index.ts';

/** Two keys further apart belong to two codes. */
const PAUSE_MS = 300;
/** No hand types so fast. */
const SCAN_GAP_MS = 50;
const SHORTEST_CODE = 4;

const codes = new Set<string>();
let typed = '';
let firstAt = 0;
let lastAt = 0;

export function keepEarlyScans(): void {
  codes.clear();
  typed = '';
  if (!isOpen('paymentModal')) return;
  // A serial scanner's code waits in the search field; one from before the payment is nobody's.
  _clearPosSearchInput();
  window.addEventListener('keydown', collect, { capture: true });
}

function collect(event: KeyboardEvent): void {
  if (!isOpen('paymentModal') || openWindows().length > 1) return;
  const now = performance.now();
  if (event.key === 'Enter') {
    take(event);
    if (typed.length >= SHORTEST_CODE && isFast()) keep(typed);
    typed = '';
  } else if (isCharacter(event)) {
    take(event);
    if (now - lastAt > PAUSE_MS) typed = '';
    if (!typed) firstAt = now;
    typed += event.key;
    lastAt = now;
  }
}

/** The first character alone does not tell. */
function isFast(): boolean {
  return (lastAt - firstAt) / Math.max(1, typed.length - 1) < SCAN_GAP_MS;
}

function keep(code: string): void {
  if (codes.has(code)) showToast('Товар ещё ищется — повторный скан пропущен', 'warning');
  codes.add(code);
}

export interface EarlyScans {
  whole: string[];
  /** The first part of a code that is being scanned right now. */
  begun: string;
}

/** Ends the collecting. */
export function takeEarlyScans(): EarlyScans {
  window.removeEventListener('keydown', collect, { capture: true });
  const serial = isOpen('paymentModal') && find<HTMLInputElement>('searchInput')?.value.trim();
  const whole = [...codes, ...(serial ? [serial] : [])];
  const begun = isFast() && performance.now() - lastAt < PAUSE_MS ? typed : '';
  codes.clear();
  typed = '';
  return { whole, begun };
}

/** The next customer's receipt begins with them. */
export function deliver({ whole, begun }: EarlyScans): void {
  for (const code of whole) posDeliverScannedCode(code, 'keyboard+enter');
  const field = find<HTMLInputElement>('searchInput');
  if (!begun || !field) return;
  // The rest follows where characters go now; when none does, it was no scan.
  if (isDesktop()) field.value = begun;
  else _scannerBuffer = begun;
  setTimeout(() => {
    if (field.value === begun) field.value = '';
    if (_scannerBuffer === begun) _scannerBuffer = '';
  }, PAUSE_MS);
}

/** The receipt stayed, and with it its customer: what was scanned is not in it. */
export function refuseEarlyScans({ whole }: EarlyScans): void {
  if (whole.length === 0) return;
  showToast(
    'Похоже, отсканирован штрихкод — сумма «Получено» вернулась к прежней. Чтобы добавить товар, закройте окно оплаты',
    'warning',
  );
}
