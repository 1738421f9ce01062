/**
 * While a sale waits for its card or its answer the cashier already scans for the next customer. The payment window
 * lies over the search then, and closes whenever the answer comes, be it in the middle of a code: so the codes are kept
 * here until the receipt is free.
 */
import { decodeKazakhDigits, isProductCode } from '../../lib/barcode.ts';
import { HAND_KEY_MS } from '../../lib/keys.ts';
import { readMarkCode } from '../../lib/mark-code.ts';
import { showReason } from '../../lib/show-reason.ts';
import { listOpenWindows } from '../../lib/windows.ts';
import { isSamePack } from '../pos-cart/index.ts';
import { endToasts, showToast } from '../pos-core/index.ts';
import { keyRun, showIgnoredScanNotice } from '../pos-keys/index.ts';
import { checkRepeatedScan, isCodeOfLine, parseWeightBarcode } from '../pos-search/index.ts';

const SHORTEST_CODE = 4;
/** Until the next receipt is there, also on a slow line. */
const NOTICE_MS = 8000;
/** What is told of the next receipt while a card is awaited must still stand when that receipt is there. */
const LONG_NOTICE_MS = 60_000;

let earlyCodes: string[] = [];

/** What a hand types meanwhile goes nowhere: the next customer's goods have no line yet that it could change. */
export function keepTypedScan(code: string, finished: boolean): void {
  const { textByKeyPosition, perKey } = keyRun();
  // Some scanners are no quicker than a hand, but none pauses within a code.
  const isTyped = perKey >= HAND_KEY_MS && !isProductCode(textByKeyPosition);
  // It may be a PIN, for keys that do nothing now.
  if (isTyped) tellNotNoted('набранное');
  else if (code.length < SHORTEST_CODE) return;
  else if (finished) keepEarlyScan(code);
  else showIgnoredScanNotice(code);
}

export function tellNotNoted(what: string): void {
  showReason(`Не записано: ${what} — шла оплата`, NOTICE_MS);
}

export function keepEarlyScan(scanned: string): void {
  const code = decodeKazakhDigits(scanned);
  if (window.isLoyaltyEnabled?.() && window.isLoyaltyCardCode?.(code)) {
    // It may be this customer's, shown too late.
    showToast('Карта клиента не принята: идёт оплата', 'warning');
    return;
  }
  const isCardAwaited = listOpenWindows().length > 1;
  if (isCardAwaited && isOnPaidReceipt(code)) {
    tellIncomplete();
    return;
  }
  if (checkRepeatedScan(code).isEcho) return;
  // It may be the gum of the one who is paying.
  if (isCardAwaited) showReason('Отсканированное войдёт в следующий чек', LONG_NOTICE_MS, 'early');
  if (earlyCodes.includes(code))
    showReason('Тот же товар ещё раз — он добавится в следующий чек', undefined, 'early');
  earlyCodes.push(code);
}

/**
 * He puts his goods into the bag while his card is awaited, and a scanner that is always on reads them again. Packs and
 * bags with codes of their own are told from the next customer's.
 */
function isOnPaidReceipt(code: string): boolean {
  const label = parseWeightBarcode(code);
  const pack = readMarkCode(code)?.mark;
  const barcode = label?.baseBarcode ?? pack?.barcode ?? code;
  return cart.some((line) => {
    if (pack && line.mark_code) return isSamePack(line.mark_code, pack.fullCode);
    const isSameProduct = line.barcode === barcode || isCodeOfLine(line, code);
    return isSameProduct && (!label || line.quantity === label.weight);
  });
}

/** Ends the keeping. A code that is being scanned right now goes on; what a hand has begun does not. */
export function takeEarlyScans(): string[] {
  endToasts('early');
  const { text, perKey, lastAt } = keyRun();
  // The first character alone tells only by the silence after it.
  const msPerKey = text.length === 1 ? performance.now() - lastAt : perKey;
  if (text && text === _scannerBuffer && msPerKey >= HAND_KEY_MS) _scannerBuffer = '';
  const finishedCodes = earlyCodes;
  earlyCodes = [];
  return finishedCodes;
}

/** The receipt stayed, and with it its customer: what was scanned is not in it. */
export function warnOfLostScans(codes: string[]): void {
  if (codes.length > 0) tellIncomplete();
}

/**
 * True before they are scanned again and after it: who was told to scan them anew charged them twice. And beside the
 * receipt that has stayed it must not be taken for that one.
 */
export function tellIncomplete(): void {
  endToasts('ignored');
  endToasts('paid');
  const text = 'Чек нового покупателя может быть неполным — сверьте его с товарами';
  showToast(text, 'warning', LONG_NOTICE_MS, 'paid');
}
