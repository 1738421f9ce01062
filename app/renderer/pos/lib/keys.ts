/** A scanner needs a few milliseconds from one character to the next. */
export const SCANNER_KEY_MS = 30;
/** A hand needs so long at least. A slow scanner is quicker, but no more than that. */
export const HAND_KEY_MS = 80;

/** A key that types one character, not a shortcut. */
export function isCharacterKey(event: KeyboardEvent): boolean {
  return event.key.length === 1 && !event.ctrlKey && !event.altKey && !event.metaKey;
}

/**
 * Where only numbers are typed: the Kazakh layout has letters and signs on the row of the digits, and without Num Lock,
 * as after a restart, the number block sends arrows.
 */
export function digitOrKey({ key, code, shiftKey, ctrlKey, altKey, metaKey }: KeyboardEvent): string {
  const digit = /^(?:Digit|Numpad)(\d)$/.exec(code)?.[1];
  return digit && !(shiftKey || ctrlKey || altKey || metaKey) ? digit : key;
}

/** Keeps a key from the focused element and from everybody who listens later. */
export function consumeEvent(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}
