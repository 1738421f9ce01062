/**
 * The keyboard types into the upper window's number. A scanner does, too, until it gives itself away by its speed,
 * its length or its Enter: then the number goes back to what it was, and the code goes the window's way for scans.
 */
import { codeAtEnd, isCode } from '../../lib/barcode.ts';
import { find, isVisible } from '../../lib/dom.ts';
import { fieldAmount } from '../../lib/fields.ts';
import { HAND_MS, isCharacter, numberKey, SCANNER_MS, take } from '../../lib/keys.ts';
import { markOwn, ownOf, SHORTEST_BARCODE } from '../../lib/own-number.ts';
import { sayWhy } from '../../lib/say-why.ts';
import type { NumberField } from '../../lib/window-rules.ts';
import { openWindows } from '../../lib/windows.ts';
import { tellIgnored } from './ignored.ts';
import { rulesOf, wayOf } from './registry.ts';
import { forgetKeys, type KeyRun, keyRun, keyRunFrom, PAUSE_MS } from './run.ts';
import { _collectScan, _flushScannerBuffer } from './scanner.ts';

/** An ignored scan is over after this much silence. */
const DEAF_MS = 800;

/** `shortest` spares the quick fingers of "2, Enter"; where Enter pays, they rather press it again. */
const usual = { pauseMs: PAUSE_MS, fastKeys: SHORTEST_BARCODE, shortest: 3 };
const paying = { pauseMs: 400, fastKeys: 5, shortest: 1 };
const limitsOf = ({ pays }: NumberField) => (pays ? paying : usual);
/** A slow scanner's code is proved by its last digit. */
const isWhole = ({ fastKeys, byPlace }: KeyRun) => fastKeys >= SHORTEST_BARCODE || isCode(byPlace);
const digitsIn = ({ field }: NumberField) => fieldAmount(field).replace(/^0+|\..*/g, '').length;

/** The way back to the number as it was before the run that is being typed. */
let before: { run: number; field: string; restore(): void } | undefined;
/** The same for the first run since Enter, should a pause have cut a code in two. */
let start: typeof before;
/** The latest character was no part of a number: a letter, or a digit while no field is shown. */
let wasStray = false;
let deafUntil = 0;
/** The run that it is for. The code's Enter ends it, and the next number begins. */
let deafTo = 0;
/** The run whose beginning has made a sum too long: its end alone is no sum. */
let brokenRun = 0;
/** All that follows a point where there is none, until Enter, a touch or Backspace: 1.5 pieces are not 15. */
let decimals: { field: string; since: number } | undefined;

/** Nothing carries over from one receipt to the next. */
export function resetPaymentScanGuard(): void {
  forgetKeys();
  deafUntil = 0;
}

/** For every Enter: of a code that has paused, the beginning was a number so far, and the end would be the next one. */
export function takeBackCutCode(enter: KeyboardEvent): void {
  const code = keyRunFrom(0);
  const latest = keyRun();
  const isCut = latest.first !== code.first && codeAtEnd(code.byPlace, latest.byPlace) === code.byPlace;
  if (!isCut || start?.run !== code.first || !isVisible(find(start.field))) return;
  start.restore();
  before = undefined;
  // Two sums with a touch between them may make a barcode, too.
  markOwn(start.field, 'taken');
  if (!_scannerBuffer) passOn(code, enter.timeStamp);
}

/** True when the key was taken; a hand's Enter is left to the window. */
export function typeNumber(event: KeyboardEvent, number: NumberField): boolean {
  const { key, timeStamp: now } = event;
  const ends = key === 'Enter' || key === 'Tab';
  if (!ends && !isCharacter(event) && key !== 'Backspace' && key !== 'Delete') return false;
  const run = keyRun(limitsOf(number).pauseMs);

  if (!ends && keyRunFrom(0).first !== deafTo) deafUntil = 0;
  if (now < deafUntil && wayOf('scan') === 'ignored') {
    if (!ends) deafUntil = now + DEAF_MS;
    // It was a code alone, after all: nothing of hers.
    else if (before?.run === run.first && isWhole(run) && !followsHand(run)) giveBack(number);
  } else if (ends) {
    if (!endsScan(number, run, now - run.lastAt)) return false;
    takeBack(number, run, now);
    _flushScannerBuffer(true);
  } else if (isCharacter(event)) typeCharacter(numberKey(event).replace(',', '.'), number, run, now);
  else if (isVisible(find(number.field))) {
    if (key === 'Backspace') number.erase();
    else number.clear?.();
  }
  take(event);
  return true;
}

/** A letter types nothing: it is a missed key, unless the keys that follow make a code of it. */
function typeCharacter(key: string, number: NumberField, run: KeyRun, now: number): void {
  if (before?.run !== run.first || before.field !== number.field) {
    before = { run: run.first, field: number.field, restore: number.remember?.() ?? retyping(number) };
    const { first } = keyRunFrom(0);
    if (start?.run !== first || start.field !== number.field) start = { ...before, run: first };
  }
  const most = number.digits ?? SHORTEST_BARCODE - 1;
  wasStray = !/[\d.]/.test(key) || !isVisible(find(number.field));
  const isFull = digitsIn(number) === most;
  // A scanner would break the sum with its first digits, and give itself away by the next.
  const isScan = isFull && number.pays && run.perKey < HAND_MS;
  if (isScan || run.fastKeys >= limitsOf(number).fastKeys || lengthOf(run) > most) takeBack(number, run, now);
  else if (!wasStray && run.first !== brokenRun && !isDecimal(key, number)) {
    number.press(key);
    if (isFull && digitsIn(number) === 0) brokenRun = run.first;
    if (digitsIn(number) > most) number.erase();
  }
}

function isDecimal(key: string, { point, field }: NumberField): boolean {
  if (point) return false;
  const since = keyRunFrom(0).first;
  if (key === '.') {
    decimals = { field, since };
    sayWhy('Здесь только целое число — цифры после точки не записаны');
  }
  return decimals?.field === field && decimals.since === since;
}

/** Slow scanners type no faster than a hand: there the length tells. Decimals make no number long. */
function lengthOf({ byPlace }: KeyRun): number {
  return byPlace.replace(/[.,]\d{0,3}$/, '').length;
}

function endsScan(number: NumberField, run: KeyRun, pause: number): boolean {
  const { pauseMs, shortest } = limitsOf(number);
  if (pause >= pauseMs || run.text.length < shortest) return false;
  if (lengthOf(run) >= SHORTEST_BARCODE || (number.pays && wasStray)) return true;
  return pause < HAND_MS && (run.perKey < HAND_MS || followsHand(run));
}

/** A scanner keeps its speed: where it is reached on the way, a hand has begun. */
function followsHand({ fastKeys, text }: KeyRun): boolean {
  return fastKeys > 2 && fastKeys < text.length;
}

function takeBack(number: NumberField, run: KeyRun, now: number): void {
  if (before?.run === run.first && before.field === number.field) {
    giveBack(number);
    // A sum of hers may have gone with the code, and Enter would pay as if she had never typed it.
    const isQuickSum = run.text.length < SHORTEST_BARCODE && run.perKey > SCANNER_MS && !wasStray;
    if (number.pays && (isQuickSum || run.longestPause >= HAND_MS)) markOwn(number.field, 'taken');
  }
  passOn(run, now);
}

function giveBack(number: NumberField): void {
  before?.restore();
  completeNumber(number);
}

/** A number that was complete before a code is not continued behind it: 3 of one and 2 of the next are no 32. */
export function completeNumber(number = rulesOf(openWindows().at(-1)?.id).number): void {
  if (number && !ownOf(number.field)) markOwn(number.field, number.pays || number.money ? 'short' : 'till');
}

function passOn(run: KeyRun, now: number): void {
  if (wayOf('scan') !== 'ignored') {
    _collectScan(run.text);
    return;
  }
  deafUntil = now + DEAF_MS;
  deafTo = keyRunFrom(0).first;
  tellIgnored();
}

function retyping(number: NumberField): () => void {
  const [text, own] = [fieldAmount(number.field), ownOf(number.field)];
  return () => {
    for (const _ of fieldAmount(number.field)) number.erase();
    for (const key of text) number.press(key);
    markOwn(number.field, own);
  };
}
