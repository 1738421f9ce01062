/** Handles Enter in the search field. Scanned codes that were collected outside the field come here, too. */
import { pause } from '../../../lib/pause.ts';
import { decodeKazakhDigits, isProductCode } from '../../lib/barcode.ts';
import { isDesktop } from '../../lib/context.ts';
import { dropFocus } from '../../lib/focus.ts';
import { isWeightUnit } from '../../lib/format.ts';
import { HAND_KEY_MS } from '../../lib/keys.ts';
import { setNumberOrigin } from '../../lib/number-origin.ts';
import { showReason } from '../../lib/show-reason.ts';
import { isWindowOpen, listOpenWindows } from '../../lib/windows.ts';
import { renderCart } from '../pos-cart/index.ts';
import { endToasts, showToast } from '../pos-core/index.ts';
import { isCodeBeingTyped, keyRun, takeBufferedSearchText } from '../pos-keys/index.ts';
import { startEarlyLookup } from './early-lookup.ts';
import {
  _clearPosSearchInput,
  cancelEarlierSearch,
  hideSearchResults,
  putQueryInSearchField,
  type SearchEntry,
} from './field.ts';
import { _processSearchQuery } from './process-query.ts';
import { enteredText, noteSearchKey } from './scan-after-text.ts';
import { parseWeightBarcode } from './weight-sticker.ts';

/** A lookup that gets no answer blocks its code and the payment no longer than this. */
const SCAN_INFLIGHT_MAX_MS = 8000;
/** In a browser, a lookup can take this long even if the server answers: see `BROWSER_SCAN_TIMEOUT_MS`. */
const BROWSER_INFLIGHT_MAX_MS = 60_000;
/** The same code within this time is one scan that came in two ways: through the serial port and as keys. */
const SCAN_ECHO_MS = 100;
/**
 * Two bags of the same weight have the same label. So a repeated label counts as a new bag, but only if this
 * time has passed since the last counted bag.
 */
const SCAN_WEIGHT_DEDUP_MS = 1000;
/** A bag that lies in front of the scanner is read again and again, with pauses shorter than this. */
const SAME_BAG_MS = 600;
const REPEAT_NOTE_MS = 1000;
/** If the cashier scans again within this time, the last notice has not been read yet. */
const NOTICE_READING_MS = 2000;
const LABEL_SKIPPED = 'Повтор этикетки пропущен — если пакета нет в чеке, отсканируйте его ещё раз';

/**
 * The queries that are being looked up. With a slow connection the cashier sees nothing yet and may enter a
 * query again. The second one is ignored.
 */
const _scanInFlight = new Set<string>();
/** The work that can still change the receipt, such as running lookups. The payment waits for it. */
const workBeforePayment = new Set<Promise<void>>();
let latestEntry: SearchEntry | undefined;
let lastScan = { code: '', readAt: 0, takenAt: 0 };
let skippedLabel = '';

/** For a scanned code, `target` can be an object that only contains the code, in place of the search field. */
export function handleSearchKeydown(event: {
  key: string;
  target: { value: string };
  preventDefault(): void;
}): void {
  // Other scripts are still missing, and an interrupted sale may come back to the receipt.
  if (document.readyState === 'loading') return;
  noteSearchKey(event.key, event.target.value);
  if (event.key.length === 1) startEarlyLookup();
  // The payment window handles Enter itself.
  if (event.key !== 'Enter' || isWindowOpen('paymentModal')) return;
  event.preventDefault();
  const text = event.target.value + takeBufferedSearchText();
  cancelEarlierSearch();
  // If a window is open, the search field must lose the focus. Otherwise the next code would be typed into
  // the field, past the window's own handling of keys, and its beginning would get lost.
  if (listOpenWindows().length > 0) dropFocus();
  const query = decodeKazakhDigits(enteredText(text));
  if (!query) return;
  if (window.isPaymentWaiting?.() && isTypedByHand(query)) {
    _clearPosSearchInput();
    setNumberOrigin('receivedInput', 'taken');
  } else if (window.isLoyaltyEnabled?.() && window.isLoyaltyCardCode?.(query)) {
    _clearPosSearchInput();
    window.loyaltySelectByCode?.(query);
  } else if (isScan(query)) handleScan(query);
  else {
    putQueryInSearchField(text);
    hideSearchResults();
    if (_scanInFlight.has(query)) showReason('Товар ещё ищется');
    else lookUpGoods(query, false);
  }
}

/**
 * Whether a hand has typed this, perhaps as a sum of money. A number as long as a barcode is not a sum, even
 * if it was typed in groups. But eight digits can be a sum that was typed twice.
 */
function isTypedByHand(query: string): boolean {
  const { text, perKey } = keyRun();
  const isByHand = text !== '' && query.endsWith(text) && perKey >= HAND_KEY_MS;
  return isByHand && !/^\d{8,}$/.test(text) && !(query.length > 8 && isProductCode(query));
}

/** True for long numbers, for long codes, and for text that came faster than a hand can type. */
function isScan(query: string): boolean {
  return (
    (/^\d{6,}$/.test(query) && !isTypedByHand(query)) ||
    query.length >= 20 ||
    (window.posInputWasScanSpeed?.(query.length) ?? false)
  );
}

/**
 * Returns how long ago the same code came. `isEcho` means that it came again too soon to be another scan.
 * Call this only once for each code, when it arrives.
 */
export function noteScanAndCheckRepeat(code: string): { gap: number; isEcho: boolean } {
  const now = performance.now();
  const hadTimeToRead = now - lastScan.readAt >= NOTICE_READING_MS;
  if (code !== lastScan.code)
    lastScan = { code, readAt: Number.NEGATIVE_INFINITY, takenAt: Number.NEGATIVE_INFINITY };
  const gap = now - lastScan.readAt;
  const isSameBag = gap < SAME_BAG_MS || now - lastScan.takenAt < SCAN_WEIGHT_DEDUP_MS;
  // If a weighed bag without a label is read twice, that is an echo. Otherwise the till would ask for its
  // weight twice.
  const isUnlabelledWeighed = cart.some(({ barcode, unit }) => barcode === code && isWeightUnit(unit));
  const isWeightAsked = gap < SAME_BAG_MS && isUnlabelledWeighed && isWindowOpen('qtyModal');
  const isEcho = gap < SCAN_ECHO_MS || isWeightAsked || (isSameBag && parseWeightBarcode(code) !== null);
  lastScan.readAt = now;
  if (!isEcho && !_scanInFlight.has(code)) lastScan.takenAt = now;
  const isSkippedLabel = isEcho && gap >= SCAN_ECHO_MS;
  // Remove the notice about the skipped label. Otherwise the next bag would seem to be skipped, too, and so
  // would this bag after it was counted.
  if (isSkippedLabel || hadTimeToRead || (code === skippedLabel && !isEcho)) endToasts('label');
  if (isSkippedLabel) showToast(LABEL_SKIPPED, 'warning', 6000, 'label');
  if (isSkippedLabel) skippedLabel = code;
  return { gap, isEcho };
}

async function handleScan(code: string): Promise<void> {
  const inFlight = _scanInFlight.has(code);
  const { gap, isEcho } = noteScanAndCheckRepeat(code);
  const dropped = inFlight || isEcho;

  endToasts('ignored');
  // Do this immediately, because the next code may already be coming into the field.
  _clearPosSearchInput();
  if (gap < REPEAT_NOTE_MS) countRepeatedScan(dropped);
  if (dropped) {
    if (inFlight && !isEcho) showToast('Товар ещё ищется — повторный скан пропущен', 'warning');
    return;
  }
  await lookUpGoods(code, true);
}

/** Several pieces are looked up one after the other. Otherwise each one could create a new product. */
async function lookUpGoods(query: string, isScan: boolean, pieces = 1): Promise<void> {
  const mayCreate = (isScan || !isTypedByHand(query)) && !isWindowOpen('loyaltyModal');
  const entry: SearchEntry = { query, isScan, delayedActions: [], mayCreate, isPriceCheck: priceCheckMode };
  leaveGoodsUnderWay();
  latestEntry = entry;
  // From now on the cashier means these goods, and no earlier line, even if the goods are not found.
  if (!priceCheckMode) selectedIndex = -1;
  const lookUpAll = async () => {
    for (let piece = 0; piece < pieces; piece++) await _processSearchQuery(entry);
  };
  _scanInFlight.add(query);
  await awaitBeforePayment(lookUpAll()).finally(() => {
    _scanInFlight.delete(query);
    for (const step of entry.delayedActions.splice(0)) step();
    // If a line was added, the receipt has already been drawn. Drawing it twice would delay the next scan.
    if (selectedIndex < 0 && cart.length > 0) renderCart();
  });
}

/** The goods that were entered last, while they are being looked up. */
export function goodsUnderWay(): SearchEntry | undefined {
  return latestEntry && _scanInFlight.has(latestEntry.query) ? latestEntry : undefined;
}

/**
 * Call this when the cashier touches a line. From then on the cashier means this line, not the goods that are
 * being looked up.
 */
export function leaveGoodsUnderWay(): void {
  if (latestEntry) latestEntry.isOvertaken = true;
  latestEntry = undefined;
}

/**
 * Looks up codes that were scanned while the last receipt was being paid. Accidental double scans are
 * no longer in `codes`, so a code that is there twice means two pieces.
 */
export function lookUpWaitingScans(codes: string[]): void {
  if (codes.length > 0) _clearPosSearchInput();
  for (const code of new Set(codes)) lookUpGoods(code, true, codes.filter((other) => other === code).length);
}

/** Call this for work that can still change this customer's total. The payment window opens after it. */
export async function awaitBeforePayment(work: Promise<void>): Promise<void> {
  const limitMs = isDesktop() ? SCAN_INFLIGHT_MAX_MS : BROWSER_INFLIGHT_MAX_MS;
  const limitedWork = Promise.race([work, pause(limitMs)]);
  workBeforePayment.add(limitedWork);
  await limitedWork.finally(() => workBeforePayment.delete(limitedWork));
}

/**
 * The returned promise settles when every code that was entered so far has become a line or has failed.
 * Returns undefined if there is nothing to wait for.
 */
export function scansUnderWay(): Promise<unknown> | undefined {
  if (isCodeBeingTyped()) return pause(HAND_KEY_MS).then(scansUnderWay);
  return workBeforePayment.size > 0 ? Promise.allSettled(workBeforePayment) : undefined;
}

function countRepeatedScan(dropped: boolean): void {
  try {
    window.posScanNoteRepeat?.(dropped);
  } catch {
    // An error in the statistics must never stop a sale.
  }
}
