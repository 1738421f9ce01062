/**
 * Notes which characters were typed last, and when. A run is a series of characters without a long pause
 * between them. Other files use the runs to tell a hand from a scanner, each with its own limits.
 * The times come from the key events. So they stay correct if the page was busy for a moment.
 */
import { digitOrKey, HAND_KEY_MS, isCharacterKey } from '../../lib/keys.ts';

/**
 * After a longer pause, a new run begins. Slow scanners need more than 150 ms from one character to the next.
 */
export const KEY_PAUSE_MS = 300;
/** Characters that follow each other faster than this come from a scanner. A hand needs at least 80 ms. */
const FAST_KEY_MS = 50;
/** No code is as long as this. The limit prevents a stuck key from filling the memory. */
const MAX_KEYS = 4096;
/** The last digit already confirms a PIN. If Enter still follows within this time, it is ignored. */
const LATE_ENTER_MS = 1500;

export interface KeyRun {
  text: string;
  /** The same text, but the keys of the digit row count as digits in every keyboard layout. */
  textByKeyPosition: string;
  /** The number of the first key. Another number means that another run has begun. */
  firstKey: number;
  startedAt: number;
  lastAt: number;
  /** The average time from one character to the next, in milliseconds. Infinity for a single character. */
  perKey: number;
  longestPause: number;
  /** How many characters at the end of the run came at a scanner's speed, without a longer pause. */
  fastKeys: number;
}

let keys: { key: string; textByKeyPosition: string; at: number; number: number }[] = [];
let keyCount = 0;
let isRunEnded = false;
/** If the next character comes after a longer pause, another run begins. */
let maxPauseMs = Number.POSITIVE_INFINITY;
let lateEnterUntil = 0;
let isCodeMissed = false;

/**
 * The router calls this for every key before any handler. Enter ends a run, but the handlers of this Enter
 * can still read it.
 */
export function noteKey(event: KeyboardEvent): void {
  const pause = event.timeStamp - (keys.at(-1)?.at ?? 0);
  if (isRunEnded || pause >= maxPauseMs) keys = [];
  isRunEnded = false;
  maxPauseMs = Number.POSITIVE_INFINITY;
  if (isCharacterKey(event)) {
    keyCount += 1;
    keys.push({
      key: event.key,
      textByKeyPosition: digitOrKey(event),
      at: event.timeStamp,
      number: keyCount,
    });
    if (keys.length > MAX_KEYS) keys.shift();
  } else if (event.key === 'Escape') endKeyRun();
  else isRunEnded = ['Enter', 'Tab', 'Backspace', 'Delete'].includes(event.key);
}

/**
 * The first digits of a code may have come before this script. In the Kazakh layout the digit keys type
 * letters.
 */
const isRestOfCode = ({ textByKeyPosition, fastKeys }: KeyRun) =>
  fastKeys > 2 || /\d{8}/.test(textByKeyPosition);

/** Until the page has loaded, the router does not get any keys yet. */
export function noteKeysWhileLoading(): void {
  const note = (event: KeyboardEvent) => {
    noteKey(event);
    // Check this now, because the next key begins another run.
    if (event.key === 'Enter') isCodeMissed ||= isRestOfCode(keyRun());
  };
  for (const event of window.earlyKeys ?? []) note(event);
  window.earlyKeys = undefined;
  document.addEventListener('keydown', note, { capture: true });
  document.addEventListener('DOMContentLoaded', () =>
    document.removeEventListener('keydown', note, { capture: true }),
  );
}

/**
 * Whether a whole code was scanned while the page was loading. Some scanners end a code with a pause, not
 * with Enter.
 */
export const hasMissedCode = () => isCodeMissed || (!isTyping(KEY_PAUSE_MS) && isRestOfCode(keyRun()));

/**
 * Call this after a touch or Escape, or when another window opens. The next character is for another place,
 * so it begins a new run. But if it comes within `pauseMs`, it still belongs to the old run: it comes from a
 * scanner, because a hand needs longer to begin typing again.
 */
export function endKeyRun(pauseMs = KEY_PAUSE_MS): void {
  maxPauseMs = pauseMs;
}

/** Forgets the run completely: not even a scanner's Enter belongs to it after this. */
export function forgetKeys(): void {
  keys = [];
}

/**
 * Call this when a window closes by itself. An Enter that comes right after that was meant for this window.
 * The next window would take it for a confirmation.
 */
export function expectLateEnter(): void {
  lateEnterUntil = performance.now() + LATE_ENTER_MS;
}

/** True for the Enter that `expectLateEnter` waits for. Only the next key can be this Enter. */
export function takesLateEnter({ key, timeStamp }: KeyboardEvent): boolean {
  const isLate = key === 'Enter' && timeStamp < lateEnterUntil;
  lateEnterUntil = 0;
  return isLate;
}

/** True if a code or a number may still be incomplete: its last character is not older than `pauseMs`. */
export function isTyping(pauseMs = HAND_KEY_MS): boolean {
  const last = keys.at(-1);
  return last !== undefined && !isRunEnded && performance.now() - last.at < pauseMs;
}

/** The characters since the last pause longer than `pauseMs`, including the key that is being handled. */
export function keyRun(pauseMs = KEY_PAUSE_MS): KeyRun {
  const start = keys.findLastIndex(({ at }, index) => index === 0 || at - keys[index - 1]!.at > pauseMs);
  return keyRunFrom(keys[start]?.number ?? keyCount + 1);
}

/** All noted characters from the key with this number on, whatever the pauses between them were. */
export function keyRunFrom(first: number): KeyRun {
  const run = keys.filter(({ number }) => number >= first);
  const pauses = run.slice(1).map(({ at }, index) => at - run[index]!.at);
  const startedAt = run[0]?.at ?? Number.NEGATIVE_INFINITY;
  const lastAt = run.at(-1)?.at ?? startedAt;
  return {
    text: run.map(({ key }) => key).join(''),
    textByKeyPosition: run.map(({ textByKeyPosition }) => textByKeyPosition).join(''),
    firstKey: run[0]?.number ?? keyCount + 1,
    startedAt,
    lastAt,
    perKey: pauses.length > 0 ? (lastAt - startedAt) / pauses.length : Number.POSITIVE_INFINITY,
    longestPause: Math.max(0, ...pauses),
    fastKeys: pauses.length - pauses.findLastIndex((pause) => pause >= FAST_KEY_MS),
  };
}
