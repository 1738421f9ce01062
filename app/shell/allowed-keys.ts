export interface PressedKey {
  key: string;
  code: string;
  ctrlKey: boolean;
  altKey: boolean;
  shiftKey: boolean;
  metaKey: boolean;
  getModifierState(name: 'AltGraph'): boolean;
}

/**
 * Whether the browser may do with a key what it usually does: write, edit, move in a text. Any other key could open
 * one of its own windows over the sale; a scanner's control characters, too, arrive as Ctrl and a letter. The page's
 * scripts hear every key all the same.
 *
 * Runs in the page, on its own: it can use nothing from outside its body.
 */
export function isAllowedKey(event: PressedKey): boolean {
  const { key, code, ctrlKey, altKey, shiftKey, metaKey } = event;
  const isCharacter = [...key].length === 1 || key === 'Dead' || key === 'Process';
  const movesCursor = /^(Arrow\w+|Home|End)$/.test(key);
  if (metaKey) return false;
  if (isCharacter && event.getModifierState('AltGraph')) return true;
  // Some scanners spell each character as Alt and its number.
  if (altKey) return !ctrlKey && /^Numpad\d$/.test(code) && !movesCursor;
  if (ctrlKey) {
    return (
      movesCursor || code === 'KeyZ' || (!shiftKey && /^(Key[ACVXY]|Insert|Backspace|Delete)$/.test(code))
    );
  }
  if (key === 'Escape') return !shiftKey;
  // A touch keyboard of the system names no key.
  if (key === 'Unidentified') return code === '';
  return isCharacter || movesCursor || /^(Enter|Tab|Backspace|Delete|Insert|PageUp|PageDown)$/.test(key);
}
