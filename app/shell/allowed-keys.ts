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
 * Whether the browser may handle a key in its usual way. It may type, edit and move the cursor. Any other key
 * could open one of the browser's own windows above the sale. A barcode scanner can press such keys too,
 * because its control characters arrive as Ctrl and a letter. The page's scripts still get every key.
 *
 * This function is copied into the page as text, so it can't use anything from outside its body.
 */
export function isAllowedKey(event: PressedKey): boolean {
  const { key, code, ctrlKey, altKey, shiftKey, metaKey } = event;
  const isCharacter = [...key].length === 1 || key === 'Dead' || key === 'Process';
  const movesCursor = /^(Arrow\w+|Home|End)$/.test(key);
  if (metaKey) return false;
  if (isCharacter && event.getModifierState('AltGraph')) return true;
  // Some scanners type each character as Alt and the digits of its number.
  if (altKey) return !ctrlKey && /^Numpad\d$/.test(code) && !movesCursor;
  if (ctrlKey) {
    return (
      movesCursor || code === 'KeyZ' || (!shiftKey && /^(Key[ACVXY]|Insert|Backspace|Delete)$/.test(code))
    );
  }
  if (key === 'Escape') return !shiftKey;
  // A key of the system's touch keyboard has neither a name nor a code.
  if (key === 'Unidentified') return code === '';
  return isCharacter || movesCursor || /^(Enter|Tab|Backspace|Delete|Insert|PageUp|PageDown)$/.test(key);
}
