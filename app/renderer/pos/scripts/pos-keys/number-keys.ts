/**
 * Types the keys of the keyboard into the number field of the upper window. The keys of a scanner go there,
 * too, until their speed, their length or their Enter shows that this is a scan. Then the number becomes what
 * it was before, and the code goes where the window sends scans.
 */
import { chooseScannedCode, isProductCode } from '../../lib/barcode.ts';
import { findById, isVisible } from '../../lib/dom.ts';
import { fieldAmountText } from '../../lib/fields.ts';
import { consumeEvent, digitOrKey, HAND_KEY_MS, isCharacterKey, SCANNER_KEY_MS } from '../../lib/keys.ts';
import { MIN_BARCODE_LENGTH, numberOriginOf, setNumberOrigin } from '../../lib/number-origin.ts';
import { showReason } from '../../lib/show-reason.ts';
import type { NumberField } from '../../lib/window-rules.ts';
import { showIgnoredScanNotice } from './ignored-scans.ts';
import { forgetKeys, KEY_PAUSE_MS, type KeyRun, keyRun, keyRunFrom } from './key-run.ts';
import { _collectScan, _flushScannerBuffer } from './scanner.ts';
import { scanTargetFor, upperNumberField } from './window-registry.ts';

/** An ignored scan is over when no key has come for this time. */
const IGNORED_SCAN_MS = 800;

/**
 * A run shorter than `shortest` doesn't count as a scan, because a cashier may type "2" and Enter very
 * quickly. For payments this limit is lower: pressing Enter twice is better than a scan that pays.
 */
const usualLimits = { pauseMs: KEY_PAUSE_MS, fastKeys: MIN_BARCODE_LENGTH, shortest: 3 };
const paymentLimits = { pauseMs: 400, fastKeys: 5, shortest: 1 };
const speedLimitsOf = ({ isPayment }: NumberField) => (isPayment ? paymentLimits : usualLimits);
/** A slow scanner's code is recognised only by its last digit, the check digit. */
const isWholeCode = ({ fastKeys, textByKeyPosition }: KeyRun) =>
  fastKeys >= MIN_BARCODE_LENGTH || isProductCode(textByKeyPosition);
const digitCount = ({ field }: NumberField) => fieldAmountText(field).replace(/^0+|\..*/g, '').length;

/** Restores the number that was in the field before the current run. */
let numberBeforeRun: { run: number; field: string; restore(): void } | undefined;
/** The same for the first run since the last Enter. A scanner's pause may have cut a code in two. */
let numberBeforeCode: typeof numberBeforeRun;
/** True if the last character did not belong to a number: a letter, or a digit while the field is hidden. */
let wasNotNumeric = false;
let ignoreKeysUntil = 0;
/** The first key of the scan that is being ignored. After its Enter, the next keys are a new number. */
let ignoredRun = 0;
/** The run that has made a sum too long, so that it was cleared. The rest of this run is no sum, either. */
let overlongRun = 0;
/**
 * In a field for whole numbers, everything after a point is ignored until Enter, a touch or Backspace.
 * Otherwise 1.5 pieces would become 15.
 */
let ignoredDecimals: { field: string; since: number } | undefined;

/** Forgets typed keys and ignored scans, so that they don't affect the next receipt. */
export function resetPaymentScanGuard(): void {
  forgetKeys();
  ignoreKeysUntil = 0;
}

/**
 * Call this for every Enter. If a scanner has paused within a code, its first part was typed as a number, and
 * the second part would become the next number. In this case the old number is restored, and the whole code
 * is handled as a scan.
 */
export function undoCodeCutByPause(enter: KeyboardEvent): void {
  const code = keyRunFrom(0);
  const latest = keyRun();
  const isCut =
    latest.firstKey !== code.firstKey &&
    chooseScannedCode(code.textByKeyPosition, latest.textByKeyPosition) === code.textByKeyPosition;
  if (!isCut || numberBeforeCode?.run !== code.firstKey || !isVisible(findById(numberBeforeCode.field)))
    return;
  numberBeforeCode.restore();
  numberBeforeRun = undefined;
  // The digits may also be two sums, typed one after the other, that look like a barcode. With the origin
  // `taken`, the payment asks for the sum again.
  setNumberOrigin(numberBeforeCode.field, 'taken');
  if (!_scannerBuffer) collectOrIgnoreScan(code, enter.timeStamp);
}

/** Returns true if the key was handled here. An Enter from a hand is left to the window. */
export function handleNumberKey(event: KeyboardEvent, number: NumberField): boolean {
  const { key, timeStamp: now } = event;
  const isEndKey = key === 'Enter' || key === 'Tab';
  if (!isEndKey && !isCharacterKey(event) && key !== 'Backspace' && key !== 'Delete') return false;
  const run = keyRun(speedLimitsOf(number).pauseMs);

  if (!isEndKey && keyRunFrom(0).firstKey !== ignoredRun) ignoreKeysUntil = 0;
  if (now < ignoreKeysUntil && scanTargetFor('scan') === 'ignored') {
    if (!isEndKey) ignoreKeysUntil = now + IGNORED_SCAN_MS;
    // Now it is clear that the whole run was a code, and that the cashier has typed nothing of it.
    else if (numberBeforeRun?.run === run.firstKey && isWholeCode(run) && !beganByHand(run))
      restoreNumber(number);
  } else if (isEndKey) {
    if (!isEndOfScan(number, run, now - run.lastAt)) return false;
    moveScanOutOfNumber(number, run, now);
    _flushScannerBuffer(true);
  } else if (isCharacterKey(event))
    typeNumberCharacter(digitOrKey(event).replace(',', '.'), number, run, now);
  else if (isVisible(findById(number.field))) {
    if (key === 'Backspace') number.erase();
    else number.clear?.();
  }
  consumeEvent(event);
  return true;
}

/**
 * Types a digit or a point. A letter changes nothing: it was a wrong key, or it belongs to a scanned code.
 */
function typeNumberCharacter(key: string, number: NumberField, run: KeyRun, now: number): void {
  if (numberBeforeRun?.run !== run.firstKey || numberBeforeRun.field !== number.field) {
    numberBeforeRun = {
      run: run.firstKey,
      field: number.field,
      restore: number.remember?.() ?? createNumberRestore(number),
    };
    const { firstKey } = keyRunFrom(0);
    if (numberBeforeCode?.run !== firstKey || numberBeforeCode.field !== number.field)
      numberBeforeCode = { ...numberBeforeRun, run: firstKey };
  }
  const maxDigits = number.maxDigits ?? MIN_BARCODE_LENGTH - 1;
  wasNotNumeric = !/[\d.]/.test(key) || !isVisible(findById(number.field));
  const isFull = digitCount(number) === maxDigits;
  // The sum already has the most digits that are possible, and another digit would clear it. So quick digits
  // immediately count as a scan.
  const isScan = isFull && number.isPayment && run.perKey < HAND_KEY_MS;
  if (isScan || run.fastKeys >= speedLimitsOf(number).fastKeys || lengthWithoutDecimals(run) > maxDigits)
    moveScanOutOfNumber(number, run, now);
  else if (!wasNotNumeric && run.firstKey !== overlongRun && !ignoreDecimal(key, number)) {
    number.press(key);
    if (isFull && digitCount(number) === 0) overlongRun = run.firstKey;
    if (digitCount(number) > maxDigits) number.erase();
  }
}

function ignoreDecimal(key: string, { allowsPoint, field }: NumberField): boolean {
  if (allowsPoint) return false;
  const since = keyRunFrom(0).firstKey;
  if (key === '.') {
    ignoredDecimals = { field, since };
    showReason('Здесь только целое число — цифры после точки не записаны');
  }
  return ignoredDecimals?.field === field && ignoredDecimals.since === since;
}

/**
 * The length without decimals. It tells a code from a number if a slow scanner types no faster than a hand.
 */
function lengthWithoutDecimals({ textByKeyPosition }: KeyRun): number {
  return textByKeyPosition.replace(/[.,]\d{0,3}$/, '').length;
}

function isEndOfScan(number: NumberField, run: KeyRun, pause: number): boolean {
  const { pauseMs, shortest } = speedLimitsOf(number);
  if (pause >= pauseMs || run.text.length < shortest) return false;
  if (lengthWithoutDecimals(run) >= MIN_BARCODE_LENGTH || (number.isPayment && wasNotNumeric)) return true;
  return pause < HAND_KEY_MS && (run.perKey < HAND_KEY_MS || beganByHand(run));
}

/**
 * True if only the end of the run came at a scanner's speed. A scanner keeps its speed, so a hand has typed
 * the beginning.
 */
function beganByHand({ fastKeys, text }: KeyRun): boolean {
  return fastKeys > 2 && fastKeys < text.length;
}

function moveScanOutOfNumber(number: NumberField, run: KeyRun, now: number): void {
  if (numberBeforeRun?.run === run.firstKey && numberBeforeRun.field === number.field) {
    restoreNumber(number);
    // The cashier may have typed a sum right before the code, and it is lost now. With the origin `taken`,
    // the payment asks for the sum again. Otherwise Enter would pay as if nothing had been typed.
    const isQuickSum = run.text.length < MIN_BARCODE_LENGTH && run.perKey > SCANNER_KEY_MS && !wasNotNumeric;
    if (number.isPayment && (isQuickSum || run.longestPause >= HAND_KEY_MS))
      setNumberOrigin(number.field, 'taken');
  }
  collectOrIgnoreScan(run, now);
}

function restoreNumber(number: NumberField): void {
  numberBeforeRun?.restore();
  markNumberComplete(number);
}

/**
 * Call this when a code comes. The next digit then begins a new number: 3 pieces of one product and 2 of the
 * next must not become 32.
 */
export function markNumberComplete(number = upperNumberField()): void {
  if (number && !numberOriginOf(number.field))
    setNumberOrigin(number.field, number.isPayment || number.isMoney ? 'short' : 'till');
}

function collectOrIgnoreScan(run: KeyRun, now: number): void {
  if (scanTargetFor('scan') !== 'ignored') {
    _collectScan(run.text);
    return;
  }
  ignoreKeysUntil = now + IGNORED_SCAN_MS;
  ignoredRun = keyRunFrom(0).firstKey;
  showIgnoredScanNotice();
}

function createNumberRestore(number: NumberField): () => void {
  const [text, origin] = [fieldAmountText(number.field), numberOriginOf(number.field)];
  return () => {
    for (const _ of fieldAmountText(number.field)) number.erase();
    for (const key of text) number.press(key);
    setNumberOrigin(number.field, origin);
  };
}
