/**
 * The page's one listener for keys. It runs ahead of the focused element and knows no window by name: each has
 * told the registry what it needs. The first step that takes a key ends it.
 */
import { dropFocus, takesText } from '../../lib/focus.ts';
import { isCharacter, take } from '../../lib/keys.ts';
import { openWindows } from '../../lib/windows.ts';
import { closeAll } from './escape.ts';
import { gatherKey } from './gather.ts';
import { hotkey, stepKey } from './hotkeys.ts';
import { isDeaf } from './no-focus.ts';
import { takeBackCutCode, typeNumber } from './number.ts';
import { rulesOf, wayOf } from './registry.ts';
import { isLateEnter, noteKey } from './run.ts';
import { trapKey } from './scanner.ts';
import { forgetTouch } from './touch.ts';

export function handleKeydown(event: KeyboardEvent): void {
  readNumberBlock(event);
  noteKey(event);
  forgetTouch();
  if (isLateEnter(event)) {
    take(event);
    return;
  }
  if (event.key === 'Enter') takeBackCutCode(event);
  // A code that is being collected gets its rest, whatever has taken the cursor or opened meanwhile.
  if (gatherKey(event) || (_scannerBuffer && trapKey(event))) return;
  const open = openWindows();
  const upper = open.at(-1);
  if (open.some(({ id }) => rulesOf(id).keys === 'own')) keepInWindow(event);
  else if (upper ? windowKey(event, upper) : screenKey(event)) return;
  else if (event.key === 'Escape') closeAll();
  else hotkey(event);
}

/** Without Num Lock, as after a restart, it sends arrows: the sum would stay untyped, and Enter pay the exact one. */
function readNumberBlock(event: KeyboardEvent): void {
  const [, digit] = /^Numpad(\d|Decimal)$/.exec(event.code) ?? [];
  const upper = openWindows().at(-1);
  if (!digit || !rulesOf(upper?.id).number || takesText(upper!.querySelector(':focus'))) return;
  Object.defineProperty(event, 'key', { value: digit === 'Decimal' ? '.' : digit });
}

function screenKey(event: KeyboardEvent): boolean {
  return (isDeaf(event) && trapKey(event)) || stepKey(event) || trapKey(event);
}

function windowKey(event: KeyboardEvent, upper: Element): boolean {
  const rules = rulesOf(upper.id);
  const { number, keys } = rules;
  if (typeof keys === 'function' && keys(event)) {
    take(event);
    return true;
  }
  // A cursor that stayed behind the window would get what is the window's.
  if ((number || wayOf('scan') !== 'goods') && !upper.contains(document.activeElement)) dropFocus();
  if (takesText(document.activeElement)) return false;
  if (number ? typeNumber(event, number) : trapKey(event)) return true;

  if (event.key === 'Tab' && rules.tab) rules.tab();
  else if (event.key === 'Enter') rules.enter?.();
  else return false;
  // Else Enter would press the button that was touched last, be it the one that hands in the shift.
  take(event);
  return true;
}

/** What no field and no `scan` of the window takes goes nowhere: not into the search, a button or the browser's help. */
function keepInWindow(event: KeyboardEvent): void {
  if (!document.activeElement?.closest('.modal-overlay.show')) dropFocus();
  if (wayOf('scan') !== 'goods' && trapKey(event)) return;
  const types = isCharacter(event) || event.key === 'Enter';
  if (types ? !takesText(document.activeElement) : /^F[15]$/.test(event.key)) event.preventDefault();
}
