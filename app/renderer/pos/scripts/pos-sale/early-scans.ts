/**
 * While a sale waits for its answer the cashier already scans for the next customer. The payment window lies over
 * the search then, and closes whenever the answer comes, be it in the middle of a code: so the codes are kept here
 * until the receipt is free.
 */
import { digitsOf } from '../../lib/barcode.ts';
import { HAND_MS } from '../../lib/keys.ts';
import { sayWhy } from '../../lib/say-why.ts';
import { showToast } from '../pos-core/index.ts';
import { keyRun } from '../pos-keys/index.ts';
import { repeatOf } from '../pos-search/index.ts';

const SHORTEST_CODE = 4;
/** Until the next receipt is there, also on a slow line. */
const NOTICE_MS = 8000;

let codes: string[] = [];

/** What a hand types meanwhile goes nowhere: the next customer's goods have no line yet that it could change. */
export function keepTypedScan(code: string, finished: boolean): void {
  const isTyped = keyRun().perKey >= HAND_MS;
  // It may be a PIN, for keys that do nothing now.
  if (isTyped) tellNotNoted('набранное');
  else if (finished && code.length >= SHORTEST_CODE) keepEarlyScan(code);
}

export function tellNotNoted(what: string): void {
  sayWhy(`Не записано: ${what} — ещё идёт оплата`, NOTICE_MS);
}

export function keepEarlyScan(scanned: string): void {
  const code = digitsOf(scanned);
  if (window.isLoyaltyEnabled?.() && window.isLoyaltyCardCode?.(code)) {
    // It may be this customer's, shown too late.
    showToast('Карта клиента не принята: идёт оплата', 'warning');
    return;
  }
  if (repeatOf(code).isEcho) return;
  if (codes.includes(code)) sayWhy('Тот же товар ещё раз — он добавится в следующий чек');
  codes.push(code);
}

/** Ends the keeping. A code that is being scanned right now goes on; what a hand has begun does not. */
export function takeEarlyScans(): string[] {
  const { text, perKey, lastAt } = keyRun();
  // The first character alone tells only by the silence after it.
  const pace = text.length === 1 ? performance.now() - lastAt : perKey;
  if (text && text === _scannerBuffer && pace >= HAND_MS) _scannerBuffer = '';
  const whole = codes;
  codes = [];
  return whole;
}

/** The receipt stayed, and with it its customer: what was scanned is not in it. */
export function refuseEarlyScans(whole: string[]): void {
  if (whole.length === 0) return;
  showToast(
    'Похоже, отсканирован штрихкод — сумма «Получено» вернулась к прежней. Чтобы добавить товар или карту клиента, закройте окно оплаты',
    'warning',
  );
}
