/**
 * While a sale waits for the card or the server, the cashier already scans goods for the next customer. The
 * payment window then covers the search, and may close in the middle of a code. So the codes are kept here
 * until the old receipt is closed.
 */
import { decodeKazakhDigits, isProductCode } from '../../lib/barcode.ts';
import { HAND_KEY_MS } from '../../lib/keys.ts';
import { readMarkCode } from '../../lib/mark-code.ts';
import { showReason } from '../../lib/show-reason.ts';
import { listOpenWindows } from '../../lib/windows.ts';
import { isSamePack } from '../pos-cart/index.ts';
import { endToasts, showToast } from '../pos-core/index.ts';
import { keyRun, showIgnoredScanNotice } from '../pos-keys/index.ts';
import { isCodeOfLine, noteScanAndCheckRepeat, parseWeightBarcode } from '../pos-search/index.ts';

const SHORTEST_CODE = 4;
/** In milliseconds. The notice about ignored keys should outlast a sale that waits for a slow server. */
const NOTICE_MS = 8000;
/** In milliseconds. Notices about the next receipt should outlast a sale that waits for a card payment. */
const LONG_NOTICE_MS = 60_000;

let earlyCodes: string[] = [];

/** Keeps a scan for the next receipt. Keys that were typed by hand are not kept, and a notice says so. */
export function keepTypedScan(code: string, finished: boolean): void {
  const { textByKeyPosition, perKey } = keyRun();
  // Some scanners are as slow as a hand, but they never pause within a code. So keys that were typed without
  // a pause and make up a valid product code are a scan.
  const isTyped = perKey >= HAND_KEY_MS && !isProductCode(textByKeyPosition);
  // The notice does not show what was typed, because it may be a PIN.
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
    // The card may belong to the customer who is just paying, and who has shown it too late.
    showToast('Бонусная карта не принята: идёт оплата', 'warning');
    return;
  }
  const isCardAwaited = listOpenWindows().length > 1;
  if (isCardAwaited && isOnPaidReceipt(code)) {
    tellIncomplete();
    return;
  }
  if (noteScanAndCheckRepeat(code).isEcho) return;
  // The customer who is paying may have added this product, for example chewing gum. So say that it goes to
  // the next receipt.
  if (isCardAwaited) showReason('Отсканированное войдёт в следующий чек', LONG_NOTICE_MS, 'early');
  if (earlyCodes.includes(code))
    showReason('Тот же товар ещё раз — он добавится в следующий чек', undefined, 'early');
  earlyCodes.push(code);
}

/**
 * Whether these goods are just being paid for. A scanner that is always on reads them again while the
 * customer packs them. If the code contains a mark or a weight, that must be the same, too: otherwise the
 * goods belong to the next customer.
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

/**
 * Returns the kept codes and forgets them. A code that is still being scanned stays in `_scannerBuffer`, so
 * that it can be completed. Digits that the cashier has begun to type are dropped.
 */
export function takeEarlyScans(): string[] {
  endToasts('early');
  const { text, perKey, lastAt } = keyRun();
  // A single character has no typing speed yet. So the time since that character decides.
  const msPerKey = text.length === 1 ? performance.now() - lastAt : perKey;
  if (text && text === _scannerBuffer && msPerKey >= HAND_KEY_MS) _scannerBuffer = '';
  const finishedCodes = earlyCodes;
  earlyCodes = [];
  return finishedCodes;
}

/** If codes are left, the sale has failed, and its receipt is still open. These codes are on no receipt. */
export function warnOfLostScans(codes: string[]): void {
  if (codes.length > 0) tellIncomplete();
}

/**
 * Only asks to check the receipt. An earlier text asked to scan the goods again, and then cashiers sold them
 * twice. The text names the new customer, because the old receipt may still be open.
 */
export function tellIncomplete(): void {
  endToasts('ignored');
  endToasts('paid');
  const text = 'Чек нового покупателя может быть неполным — сверьте его с товарами';
  showToast(text, 'warning', LONG_NOTICE_MS, 'paid');
}
