/**
 * The page's listener for keys. It gets every key before the focused element does. It knows no window by
 * name, because each window has told `window-registry.ts` what it needs. When one step has handled a key, the
 * later steps don't get it.
 */
import { dropFocus, isEditableTextField } from '../../lib/focus.ts';
import { consumeEvent, isCharacterKey } from '../../lib/keys.ts';
import { listOpenWindows } from '../../lib/windows.ts';
import { closeWindowsOnEscape } from './escape.ts';
import { handleHotkey, handleQuantityKey } from './hotkeys.ts';
import { noteKey, takesLateEnter } from './key-run.ts';
import { isPageUnfocused } from './no-focus.ts';
import { handleNumberKey, undoCodeCutByPause } from './number-keys.ts';
import { collectScanKey } from './scanner.ts';
import { bufferSearchKey } from './search-buffer.ts';
import { forgetTouch } from './touch.ts';
import { scanTargetFor, windowRulesOf } from './window-registry.ts';

export function handleKeydown(event: KeyboardEvent): void {
  forceNumpadDigits(event);
  noteKey(event);
  forgetTouch();
  if (takesLateEnter(event)) {
    consumeEvent(event);
    return;
  }
  if (event.key === 'Enter') undoCodeCutByPause(event);
  // The rest of a code follows its beginning, even if the cursor has moved or a window has opened.
  if (bufferSearchKey(event) || (_scannerBuffer && collectScanKey(event))) return;
  const open = listOpenWindows();
  const upperWindow = open.at(-1);
  if (open.some(({ id }) => windowRulesOf(id).keys === 'own')) keepKeyInWindow(event);
  else if (upperWindow ? handleWindowKey(event, upperWindow) : handleSaleScreenKey(event)) return;
  else if (event.key === 'Escape') closeWindowsOnEscape();
  else handleHotkey(event);
}

/**
 * Makes the numeric keypad type digits without Num Lock, which is off after a restart. Otherwise its keys
 * would be arrows: the sum would not be typed, and Enter would pay the exact sum.
 */
function forceNumpadDigits(event: KeyboardEvent): void {
  const [, digit] = /^Numpad(\d|Decimal)$/.exec(event.code) ?? [];
  const upperWindow = listOpenWindows().at(-1);
  if (
    !digit ||
    !windowRulesOf(upperWindow?.id).number ||
    isEditableTextField(upperWindow!.querySelector(':focus'))
  )
    return;
  Object.defineProperty(event, 'key', { value: digit === 'Decimal' ? '.' : digit });
}

function handleSaleScreenKey(event: KeyboardEvent): boolean {
  return (
    (isPageUnfocused(event) && collectScanKey(event)) || handleQuantityKey(event) || collectScanKey(event)
  );
}

function handleWindowKey(event: KeyboardEvent, upperWindow: Element): boolean {
  const rules = windowRulesOf(upperWindow.id);
  const { number, keys } = rules;
  if (typeof keys === 'function' && keys(event)) {
    consumeEvent(event);
    return true;
  }
  // If the cursor stayed in a field behind the window, that field would get the window's keys.
  if ((number || scanTargetFor('scan') !== 'goods') && !upperWindow.contains(document.activeElement))
    dropFocus();
  if (isEditableTextField(document.activeElement)) return false;
  if (number ? handleNumberKey(event, number) : collectScanKey(event)) return true;

  if (event.key === 'Tab' && rules.tab) rules.tab();
  else if (event.key === 'Enter') rules.enter?.();
  else return false;
  // Otherwise Enter would press the button that was touched last, perhaps even the one that closes the shift.
  consumeEvent(event);
  return true;
}

/**
 * Used while a window with the rule `keys: 'own'` is open. If neither a text field of the window nor its
 * `scan` rule takes the key, nothing happens: the key must not reach the search, a button or the browser's
 * help.
 */
function keepKeyInWindow(event: KeyboardEvent): void {
  if (!document.activeElement?.closest('.modal-overlay.show')) dropFocus();
  if (scanTargetFor('scan') !== 'goods' && collectScanKey(event)) return;
  const isTypingKey = isCharacterKey(event) || event.key === 'Enter';
  if (isTypingKey ? !isEditableTextField(document.activeElement) : /^F[15]$/.test(event.key))
    event.preventDefault();
}
