/** Most scanners need at most this many milliseconds from one character to the next. */
export const SCANNER_KEY_MS = 30;
/**
 * A person needs at least this many milliseconds from one key to the next. Some slow scanners need as long.
 */
export const HAND_KEY_MS = 80;

/** A key that types one character, not a shortcut. */
export function isCharacterKey(event: KeyboardEvent): boolean {
  return event.key.length === 1 && !event.ctrlKey && !event.altKey && !event.metaKey;
}

/**
 * For fields that take only numbers: reads a digit from the position of its key. In the Kazakh layout the
 * digit keys type letters and signs. Without Num Lock, which is off after a restart, the numeric keypad sends
 * arrow keys.
 */
export function digitOrKey({ key, code, shiftKey, ctrlKey, altKey, metaKey }: KeyboardEvent): string {
  const digit = /^(?:Digit|Numpad)(\d)$/.exec(code)?.[1];
  return digit && !(shiftKey || ctrlKey || altKey || metaKey) ? digit : key;
}

/** Keeps an event away from the focused element and from all later listeners. */
export function consumeEvent(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}
