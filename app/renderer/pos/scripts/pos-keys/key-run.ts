/**
 * The characters that were typed last, and when. Whoever tells a hand from a scanner asks here and brings his own
 * thresholds. The times are the keys' own: a page that was busy for a moment makes no hand fast and no scanner slow.
 */
import { digitOrKey, HAND_KEY_MS, isCharacterKey } from '../../lib/keys.ts';

/** Slow scanners leave more than 150 ms between two characters. */
export const KEY_PAUSE_MS = 300;
/** A hand needs 80 and more. */
const FAST_KEY_MS = 50;
/** More than any code holds; a key that is stuck must not fill the memory. */
const MAX_KEYS = 4096;
/** From a PIN's last digit, which confirms it, to the Enter that a hand adds. */
const LATE_ENTER_MS = 1500;

export interface KeyRun {
  text: string;
  /** The same with the row of digits read by its place, whatever the layout has there. */
  textByKeyPosition: string;
  /** The number of its first key: it changes when another run begins. */
  firstKey: number;
  startedAt: number;
  lastAt: number;
  /** Milliseconds from one character to the next, on average; endless for a single one. */
  perKey: number;
  longestPause: number;
  /** How many characters at its end came at a scanner's speed, one after the other. */
  fastKeys: number;
}

let keys: { key: string; textByKeyPosition: string; at: number; number: number }[] = [];
let keyCount = 0;
let isRunEnded = false;
/** After a longer pause the next character begins another run. */
let maxPauseMs = Number.POSITIVE_INFINITY;
let lateEnterUntil = 0;

/** The router shows every key here first. Enter ends a run, but its own handlers can still read it. */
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
 * What was typed before a touch, Escape or another window was meant for another place. Only a scanner's next character
 * still belongs to it: no hand comes back so soon.
 */
export function endKeyRun(pauseMs = KEY_PAUSE_MS): void {
  maxPauseMs = pauseMs;
}

/** Not even a scanner's Enter still belongs to it. */
export function forgetKeys(): void {
  keys = [];
}

/** For a window that closes by itself: an Enter that follows was its own, and would apply the next one untouched. */
export function expectLateEnter(): void {
  lateEnterUntil = performance.now() + LATE_ENTER_MS;
}

/** Only the very next key can be it. */
export function takesLateEnter({ key, timeStamp }: KeyboardEvent): boolean {
  const isLate = key === 'Enter' && timeStamp < lateEnterUntil;
  lateEnterUntil = 0;
  return isLate;
}

/** Whether a scanner may be in the middle of a code, or whoever pauses no longer than this. */
export function isTyping(pauseMs = HAND_KEY_MS): boolean {
  const last = keys.at(-1);
  return last !== undefined && !isRunEnded && performance.now() - last.at < pauseMs;
}

/** The characters since the last pause longer than this, the key that is being handled included. */
export function keyRun(pauseMs = KEY_PAUSE_MS): KeyRun {
  const start = keys.findLastIndex(({ at }, index) => index === 0 || at - keys[index - 1]!.at > pauseMs);
  return keyRunFrom(keys[start]?.number ?? keyCount + 1);
}

/** The run that began with this key, however long it has paused since. */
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
