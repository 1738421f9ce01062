/**
 * A cashier may type a name, look at the list, and then scan the goods instead. The scanner types its code
 * right after the name. The functions here separate the code from the text before it.
 */
import { chooseScannedCode, isProductCode } from '../../lib/barcode.ts';
import { HAND_KEY_MS } from '../../lib/keys.ts';
import { keyRun, keyRunFrom } from '../pos-keys/index.ts';

const PAUSE_MS = 300;
/** The shortest codes are those that the shop has made itself. */
const SCAN_MIN_LENGTH = 7;

/**
 * The last text that was searched while the cashier was typing. If the page itself puts the beginning of a
 * code into the field, that doesn't count.
 */
let lastSearched = { text: '', at: 0 };
/** The text that was in the field before the latest run of keys, and the number of that run's first key. */
let textBeforeRun = '';
let firstKey = 0;
let isFastRun = false;

export function noteSearchedText(text: string, at = performance.now()): void {
  lastSearched = { text, at };
}

/** Call this for every key in the search field, with the text that the field has at this moment. */
export function noteSearchKey(key: string, text: string): void {
  if (key.length !== 1) return;
  const run = keyRun();
  // If the computer stops for a moment in the middle of a code, the rest still belongs to the same run.
  if (run.text.length === 1 && !(isFastRun && keyRunFrom(firstKey).firstKey === firstKey)) {
    firstKey = run.firstKey;
    textBeforeRun = text === lastSearched.text && performance.now() - lastSearched.at >= PAUSE_MS ? text : '';
  }
  isFastRun = keyRunFrom(firstKey).perKey < HAND_KEY_MS;
}

/**
 * The text that Enter has confirmed. If a scanner has just typed a code after other text, returns only the
 * code. If a touch has emptied the field in the middle of the code, returns the whole code.
 */
export function enteredText(text: string): string {
  const run = keyRunFrom(firstKey).text;
  // Some scanners type no faster than a hand. Then only a valid code shows that it was a scan.
  const isScan = isProductCode(run) || (isFastRun && run.length >= SCAN_MIN_LENGTH);
  const isBehind = textBeforeRun !== '' && text === textBeforeRun + run;
  const entered = isScan && (isBehind || run.endsWith(text)) ? chooseScannedCode(text, run) : text;
  isFastRun = false;
  // This text may stay in the field during its lookup, and the next code may follow without a pause. A time
  // long ago lets `noteSearchKey` accept it as a new code all the same.
  lastSearched = { text, at: Number.NEGATIVE_INFINITY };
  return entered.trim();
}
