/** The Enter key of the search field, which every delivered scan presses too. */
import { pause } from '../../../lib/pause.ts';
import { decodeKazakhDigits, isProductCode } from '../../lib/barcode.ts';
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
  hideSearchResults,
  keepTypedQuery,
  type SearchEntry,
  startTypedSearch,
} from './field.ts';
import { _processSearchQuery } from './process-query.ts';
import { enteredText, noteSearchKey } from './scan-after-text.ts';
import { parseWeightBarcode } from './weight-sticker.ts';

/** A lookup that never ends holds back its code, and the payment, no longer than this. */
const SCAN_INFLIGHT_MAX_MS = 8000;
/** The same code sooner than this came twice by two ways: by cable and as keys. */
const SCAN_ECHO_MS = 100;
/** Equal portions have equal labels: the next bag is counted from the one that was taken … */
const SCAN_WEIGHT_DEDUP_MS = 1000;
/** … but one that lies before the scanner is read sooner than this, again and again. */
const SAME_BAG_MS = 600;
const REPEAT_NOTE_MS = 1000;
/** Who scans on sooner than this has not read the notice yet. */
const NOTICE_READING_MS = 2000;
const LABEL_SKIPPED = 'Повтор этикетки пропущен — если пакета нет в чеке, отсканируйте его ещё раз';

/** What is being looked up. On a slow line nothing is to be seen of it yet, and she presses again. */
const _scanInFlight = new Set<string>();
/** The lookups, for whoever must wait for their lines. */
const lookups = new Set<Promise<void>>();
let latestEntry: SearchEntry | undefined;
let lastScan = { code: '', readAt: 0, takenAt: 0 };
let skippedLabel = '';

/** A delivered code comes as the `target`'s text, without having been in the field. */
export function handleSearchKeydown(event: {
  key: string;
  target: { value: string };
  preventDefault(): void;
}): void {
  noteSearchKey(event.key, event.target.value);
  if (event.key.length === 1) startEarlyLookup();
  // The payment window has an Enter of its own.
  if (event.key !== 'Enter' || isWindowOpen('paymentModal')) return;
  event.preventDefault();
  const text = event.target.value + takeBufferedSearchText();
  startTypedSearch();
  // With the focus in the field, the next code would pass the open window's keys and lose its beginning there.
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
    keepTypedQuery(text);
    hideSearchResults();
    if (_scanInFlight.has(query)) showReason('Товар ещё ищется');
    else lookUpGoods(query, false);
  }
}

/** No number of money is as long as a barcode, also one that is typed in groups. Eight digits may be a sum, twice. */
function isTypedByHand(query: string): boolean {
  const { text, perKey } = keyRun();
  const isByHand = text !== '' && query.endsWith(text) && perKey >= HAND_KEY_MS;
  return isByHand && !/^\d{8,}$/.test(text) && !(query.length > 8 && isProductCode(query));
}

/** Long numbers and long codes, and whatever came faster than a hand types. */
function isScan(query: string): boolean {
  return (
    (/^\d{6,}$/.test(query) && !isTypedByHand(query)) ||
    query.length >= 20 ||
    (window.posInputWasScanSpeed?.(query.length) ?? false)
  );
}

/** How long ago the same code came, and whether too soon for a hand. To be asked once, as the code comes. */
export function checkRepeatedScan(code: string): { gap: number; isEcho: boolean } {
  const now = performance.now();
  const hadTimeToRead = now - lastScan.readAt >= NOTICE_READING_MS;
  if (code !== lastScan.code)
    lastScan = { code, readAt: Number.NEGATIVE_INFINITY, takenAt: Number.NEGATIVE_INFINITY };
  const gap = now - lastScan.readAt;
  const isSameBag = gap < SAME_BAG_MS || now - lastScan.takenAt < SCAN_WEIGHT_DEDUP_MS;
  // A bag without a label would be asked for twice.
  const isUnlabelledWeighed = cart.some(({ barcode, unit }) => barcode === code && isWeightUnit(unit));
  const isWeightAsked = gap < SAME_BAG_MS && isUnlabelledWeighed && isWindowOpen('qtyModal');
  const isEcho = gap < SCAN_ECHO_MS || isWeightAsked || (isSameBag && parseWeightBarcode(code) !== null);
  lastScan.readAt = now;
  if (!isEcho && !_scanInFlight.has(code)) lastScan.takenAt = now;
  const isSkippedLabel = isEcho && gap >= SCAN_ECHO_MS;
  // The next bag would pass for left out, too, and this one once it is counted.
  if (isSkippedLabel || hadTimeToRead || (code === skippedLabel && !isEcho)) endToasts('label');
  if (isSkippedLabel) showToast(LABEL_SKIPPED, 'warning', 6000, 'label');
  if (isSkippedLabel) skippedLabel = code;
  return { gap, isEcho };
}

async function handleScan(code: string): Promise<void> {
  const inFlight = _scanInFlight.has(code);
  const { gap, isEcho } = checkRepeatedScan(code);
  const dropped = inFlight || isEcho;

  endToasts('ignored');
  // At once: the next code may already be on its way into the field.
  _clearPosSearchInput();
  if (gap < REPEAT_NOTE_MS) countRepeatedScan(dropped);
  if (dropped) {
    if (inFlight && !isEcho) showToast('Товар ещё ищется — повторный скан пропущен', 'warning');
    return;
  }
  await lookUpGoods(code, true);
}

/** Several pieces one after the other: a new product would be created for each of them. */
async function lookUpGoods(query: string, isScan: boolean, pieces = 1): Promise<void> {
  const mayCreate = (isScan || !isTypedByHand(query)) && !isWindowOpen('loyaltyModal');
  const entry: SearchEntry = { query, isScan, delayedActions: [], mayCreate, isPriceCheck: priceCheckMode };
  leaveGoodsUnderWay();
  latestEntry = entry;
  // Whatever becomes of it, she means no earlier line from now on.
  if (!priceCheckMode) selectedIndex = -1;
  const lookUpAll = async () => {
    for (let piece = 0; piece < pieces; piece++) await _processSearchQuery(entry);
  };
  _scanInFlight.add(query);
  await awaitBeforePayment(lookUpAll()).finally(() => {
    _scanInFlight.delete(query);
    for (const step of entry.delayedActions.splice(0)) step();
    // Its own line would have drawn the receipt. Twice for each scan would hold up the next.
    if (selectedIndex < 0 && cart.length > 0) renderCart();
  });
}

/** The latest goods, while they are being looked up. */
export function goodsUnderWay(): SearchEntry | undefined {
  return latestEntry && _scanInFlight.has(latestEntry.query) ? latestEntry : undefined;
}

/** Whoever touches a row means that one. */
export function leaveGoodsUnderWay(): void {
  if (latestEntry) latestEntry.isOvertaken = true;
  latestEntry = undefined;
}

/** Codes that have waited for the receipt, without their echoes. */
export function lookUpWaitingScans(codes: string[]): void {
  if (codes.length > 0) _clearPosSearchInput();
  for (const code of new Set(codes)) lookUpGoods(code, true, codes.filter((other) => other === code).length);
}

/** For whatever will still change this customer's total: the payment window opens after it. */
export async function awaitBeforePayment(work: Promise<void>): Promise<void> {
  const limitedWork = Promise.race([work, pause(SCAN_INFLIGHT_MAX_MS)]);
  lookups.add(limitedWork);
  await limitedWork.finally(() => lookups.delete(limitedWork));
}

/** Settles when every code entered so far has become a line, or won't; nothing when there is none to wait for. */
export function scansUnderWay(): Promise<unknown> | undefined {
  if (isCodeBeingTyped()) return pause(HAND_KEY_MS).then(scansUnderWay);
  return lookups.size > 0 ? Promise.allSettled(lookups) : undefined;
}

function countRepeatedScan(dropped: boolean): void {
  try {
    window.posScanNoteRepeat?.(dropped);
  } catch {
    // Statistics never stop a sale.
  }
}
