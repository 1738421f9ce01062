/**
 * A cashier types a name, looks at the list, and then scans the goods after all: the scanner's keys go on where the
 * name ends. What stood there before must not spoil the code.
 */
import { codeAtEndOfText, isProductCode } from '../../lib/barcode.ts';
import { HAND_KEY_MS } from '../../lib/keys.ts';
import { keyRun, keyRunFrom } from '../pos-keys/index.ts';

const PAUSE_MS = 300;
/** The shop’s own codes are the shortest. */
const SCAN_MIN_LENGTH = 7;

/** The latest text that a person saw being searched. The start of a code that the page puts there is none. */
let lastSearched = { text: '', at: 0 };
/** What stood in the field before the latest run of keys, and that run's first key. */
let textBeforeRun = '';
let firstKey = 0;
let isFastRun = false;

export function noteSearchedText(text: string): void {
  lastSearched = { text, at: performance.now() };
}

/** Every key of the search field, with the text that it meets there. */
export function noteSearchKey(key: string, text: string): void {
  if (key.length !== 1) return;
  const run = keyRun();
  // A computer that stops for a moment cuts no code in two.
  if (run.text.length === 1 && !(isFastRun && keyRunFrom(firstKey).firstKey === firstKey)) {
    firstKey = run.firstKey;
    textBeforeRun = text === lastSearched.text && performance.now() - lastSearched.at >= PAUSE_MS ? text : '';
  }
  isFastRun = keyRunFrom(firstKey).perKey < HAND_KEY_MS;
}

/**
 * What Enter ends: the code alone that a scanner has just put behind other text, else the whole text. A touch may have
 * emptied the field in the middle of the code.
 */
export function enteredText(text: string): string {
  const run = keyRunFrom(firstKey).text;
  // Some scanners are no quicker than a hand.
  const isScan = isProductCode(run) || (isFastRun && run.length >= SCAN_MIN_LENGTH);
  const isBehind = textBeforeRun !== '' && text === textBeforeRun + run;
  const entered = isScan && (isBehind || run.endsWith(text)) ? codeAtEndOfText(text, run) : text;
  isFastRun = false;
  // It may stay in the field while it is looked up, and the next code comes behind it at once.
  lastSearched = { text, at: Number.NEGATIVE_INFINITY };
  return entered.trim();
}
