/**
 * The page's one listener for keys. It runs ahead of the focused element and knows no window by name: each has
 * told the registry what it needs. The first step that takes a key ends it.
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
  readNumpadWithoutNumLock(event);
  noteKey(event);
  forgetTouch();
  if (takesLateEnter(event)) {
    consumeEvent(event);
    return;
  }
  if (event.key === 'Enter') undoCodeCutByPause(event);
  // A code that is being collected gets its rest, whatever has taken the cursor or opened meanwhile.
  if (bufferSearchKey(event) || (_scannerBuffer && collectScanKey(event))) return;
  const open = listOpenWindows();
  const upperWindow = open.at(-1);
  if (open.some(({ id }) => windowRulesOf(id).keys === 'own')) keepKeyInWindow(event);
  else if (upperWindow ? handleWindowKey(event, upperWindow) : handleSaleScreenKey(event)) return;
  else if (event.key === 'Escape') closeWindowsOnEscape();
  else handleHotkey(event);
}

/** Without Num Lock, as after a restart, it sends arrows: the sum would stay untyped, and Enter pay the exact one. */
function readNumpadWithoutNumLock(event: KeyboardEvent): void {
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
  // A cursor that stayed behind the window would get what is the window's.
  if ((number || scanTargetFor('scan') !== 'goods') && !upperWindow.contains(document.activeElement))
    dropFocus();
  if (isEditableTextField(document.activeElement)) return false;
  if (number ? handleNumberKey(event, number) : collectScanKey(event)) return true;

  if (event.key === 'Tab' && rules.tab) rules.tab();
  else if (event.key === 'Enter') rules.enter?.();
  else return false;
  // Else Enter would press the button that was touched last, be it the one that hands in the shift.
  consumeEvent(event);
  return true;
}

/** What no field and no `scan` of the window takes goes nowhere: not into the search, a button or the browser's help. */
function keepKeyInWindow(event: KeyboardEvent): void {
  if (!document.activeElement?.closest('.modal-overlay.show')) dropFocus();
  if (scanTargetFor('scan') !== 'goods' && collectScanKey(event)) return;
  const isTypingKey = isCharacterKey(event) || event.key === 'Enter';
  if (isTypingKey ? !isEditableTextField(document.activeElement) : /^F[15]$/.test(event.key))
    event.preventDefault();
}
