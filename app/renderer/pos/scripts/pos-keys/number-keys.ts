/**
 * The keyboard types into the upper window's number. A scanner does, too, until it gives itself away by its speed,
 * its length or its Enter: then the number goes back to what it was, and the code goes the window's way for scans.
 */
import { codeAtEndOfText, isProductCode } from '../../lib/barcode.ts';
import { findById, isVisible } from '../../lib/dom.ts';
import { fieldAmountText } from '../../lib/fields.ts';
import { consumeEvent, digitOrKey, HAND_KEY_MS, isCharacterKey, SCANNER_KEY_MS } from '../../lib/keys.ts';
import { MIN_BARCODE_LENGTH, numberOriginOf, setNumberOrigin } from '../../lib/number-origin.ts';
import { showReason } from '../../lib/show-reason.ts';
import type { NumberField } from '../../lib/window-rules.ts';
import { listOpenWindows } from '../../lib/windows.ts';
import { showIgnoredScanNotice } from './ignored-scans.ts';
import { forgetKeys, KEY_PAUSE_MS, type KeyRun, keyRun, keyRunFrom } from './key-run.ts';
import { _collectScan, _flushScannerBuffer } from './scanner.ts';
import { scanTargetFor, windowRulesOf } from './window-registry.ts';

/** An ignored scan is over after this much silence. */
const IGNORED_SCAN_MS = 800;

/** `shortest` spares the quick fingers of "2, Enter"; where Enter pays, they rather press it again. */
const usualLimits = { pauseMs: KEY_PAUSE_MS, fastKeys: MIN_BARCODE_LENGTH, shortest: 3 };
const paymentLimits = { pauseMs: 400, fastKeys: 5, shortest: 1 };
const speedLimitsOf = ({ isPayment }: NumberField) => (isPayment ? paymentLimits : usualLimits);
/** A slow scanner's code is proved by its last digit. */
const isWholeCode = ({ fastKeys, textByKeyPosition }: KeyRun) =>
  fastKeys >= MIN_BARCODE_LENGTH || isProductCode(textByKeyPosition);
const digitCount = ({ field }: NumberField) => fieldAmountText(field).replace(/^0+|\..*/g, '').length;

/** The way back to the number as it was before the run that is being typed. */
let numberBeforeRun: { run: number; field: string; restore(): void } | undefined;
/** The same for the first run since Enter, should a pause have cut a code in two. */
let numberBeforeCode: typeof numberBeforeRun;
/** The latest character was no part of a number: a letter, or a digit while no field is shown. */
let wasNotNumeric = false;
let ignoreKeysUntil = 0;
/** The run that it is for. The code's Enter ends it, and the next number begins. */
let ignoredRun = 0;
/** The run whose beginning has made a sum too long: its end alone is no sum. */
let overlongRun = 0;
/** All that follows a point where there is none, until Enter, a touch or Backspace: 1.5 pieces are not 15. */
let ignoredDecimals: { field: string; since: number } | undefined;

/** Nothing carries over from one receipt to the next. */
export function resetPaymentScanGuard(): void {
  forgetKeys();
  ignoreKeysUntil = 0;
}

/** For every Enter: of a code that has paused, the beginning was a number so far, and the end would be the next one. */
export function undoCodeCutByPause(enter: KeyboardEvent): void {
  const code = keyRunFrom(0);
  const latest = keyRun();
  const isCut =
    latest.firstKey !== code.firstKey &&
    codeAtEndOfText(code.textByKeyPosition, latest.textByKeyPosition) === code.textByKeyPosition;
  if (!isCut || numberBeforeCode?.run !== code.firstKey || !isVisible(findById(numberBeforeCode.field)))
    return;
  numberBeforeCode.restore();
  numberBeforeRun = undefined;
  // Two sums with a touch between them may make a barcode, too.
  setNumberOrigin(numberBeforeCode.field, 'taken');
  if (!_scannerBuffer) passOnScan(code, enter.timeStamp);
}

/** True when the key was taken; a hand's Enter is left to the window. */
export function handleNumberKey(event: KeyboardEvent, number: NumberField): boolean {
  const { key, timeStamp: now } = event;
  const isEndKey = key === 'Enter' || key === 'Tab';
  if (!isEndKey && !isCharacterKey(event) && key !== 'Backspace' && key !== 'Delete') return false;
  const run = keyRun(speedLimitsOf(number).pauseMs);

  if (!isEndKey && keyRunFrom(0).firstKey !== ignoredRun) ignoreKeysUntil = 0;
  if (now < ignoreKeysUntil && scanTargetFor('scan') === 'ignored') {
    if (!isEndKey) ignoreKeysUntil = now + IGNORED_SCAN_MS;
    // It was a code alone, after all: nothing of hers.
    else if (numberBeforeRun?.run === run.firstKey && isWholeCode(run) && !beganByHand(run))
      restoreNumber(number);
  } else if (isEndKey) {
    if (!isEndOfScan(number, run, now - run.lastAt)) return false;
    takeBackScan(number, run, now);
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

/** A letter types nothing: it is a missed key, unless the keys that follow make a code of it. */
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
  // A scanner would break the sum with its first digits, and give itself away by the next.
  const isScan = isFull && number.isPayment && run.perKey < HAND_KEY_MS;
  if (isScan || run.fastKeys >= speedLimitsOf(number).fastKeys || lengthWithoutDecimals(run) > maxDigits)
    takeBackScan(number, run, now);
  else if (!wasNotNumeric && run.firstKey !== overlongRun && !isIgnoredDecimal(key, number)) {
    number.press(key);
    if (isFull && digitCount(number) === 0) overlongRun = run.firstKey;
    if (digitCount(number) > maxDigits) number.erase();
  }
}

function isIgnoredDecimal(key: string, { allowsPoint, field }: NumberField): boolean {
  if (allowsPoint) return false;
  const since = keyRunFrom(0).firstKey;
  if (key === '.') {
    ignoredDecimals = { field, since };
    showReason('Здесь только целое число — цифры после точки не записаны');
  }
  return ignoredDecimals?.field === field && ignoredDecimals.since === since;
}

/** Slow scanners type no faster than a hand: there the length tells. Decimals make no number long. */
function lengthWithoutDecimals({ textByKeyPosition }: KeyRun): number {
  return textByKeyPosition.replace(/[.,]\d{0,3}$/, '').length;
}

function isEndOfScan(number: NumberField, run: KeyRun, pause: number): boolean {
  const { pauseMs, shortest } = speedLimitsOf(number);
  if (pause >= pauseMs || run.text.length < shortest) return false;
  if (lengthWithoutDecimals(run) >= MIN_BARCODE_LENGTH || (number.isPayment && wasNotNumeric)) return true;
  return pause < HAND_KEY_MS && (run.perKey < HAND_KEY_MS || beganByHand(run));
}

/** A scanner keeps its speed: where it is reached on the way, a hand has begun. */
function beganByHand({ fastKeys, text }: KeyRun): boolean {
  return fastKeys > 2 && fastKeys < text.length;
}

function takeBackScan(number: NumberField, run: KeyRun, now: number): void {
  if (numberBeforeRun?.run === run.firstKey && numberBeforeRun.field === number.field) {
    restoreNumber(number);
    // A sum of hers may have gone with the code, and Enter would pay as if she had never typed it.
    const isQuickSum = run.text.length < MIN_BARCODE_LENGTH && run.perKey > SCANNER_KEY_MS && !wasNotNumeric;
    if (number.isPayment && (isQuickSum || run.longestPause >= HAND_KEY_MS))
      setNumberOrigin(number.field, 'taken');
  }
  passOnScan(run, now);
}

function restoreNumber(number: NumberField): void {
  numberBeforeRun?.restore();
  markNumberComplete(number);
}

/** A number that was complete before a code is not continued behind it: 3 of one and 2 of the next are no 32. */
export function markNumberComplete(number = windowRulesOf(listOpenWindows().at(-1)?.id).number): void {
  if (number && !numberOriginOf(number.field))
    setNumberOrigin(number.field, number.isPayment || number.isMoney ? 'short' : 'till');
}

function passOnScan(run: KeyRun, now: number): void {
  if (scanTargetFor('scan') !== 'ignored') {
    _collectScan(run.text);
    return;
  }
  ignoreKeysUntil = now + IGNORED_SCAN_MS;
  ignoredRun = keyRunFrom(0).firstKey;
  showIgnoredScanNotice();
}

function createNumberRestore(number: NumberField): () => void {
  const [text, own] = [fieldAmountText(number.field), numberOriginOf(number.field)];
  return () => {
    for (const _ of fieldAmountText(number.field)) number.erase();
    for (const key of text) number.press(key);
    setNumberOrigin(number.field, own);
  };
}
