/**
 * The browser needs as long to type one character into the search field as a scanner to send the next, and the line
 * would wait behind them all. So what comes faster than a hand is gathered: Enter takes it from here, and before
 * anything else happens it goes into the field in one piece.
 */
import { find } from '../../lib/dom.ts';
import { isCharacter } from '../../lib/keys.ts';
import { openWindows } from '../../lib/windows.ts';
import { keyRun } from './run.ts';

const GAP_MS = 30;
/** Less than the pause after which the field is searched: the beginning of a long code is no question. */
const LONGEST_MS = 120;

let gathered = '';
let since = 0;
let timer: ReturnType<typeof setTimeout> | undefined;

const searchField = () => find<HTMLInputElement>('searchInput');

/** True when the key is left to the field's own listeners. */
export function gatherKey(event: KeyboardEvent): boolean {
  if (event.key === 'Shift') return false;
  if (event.key === 'Enter' && gathered && isTypedAtEnd()) return true;
  const gathers = isCharacter(event) && keyRun(GAP_MS).text.length > 1 && isTypedAtEnd();
  if (!gathers || event.timeStamp - since > LONGEST_MS) typeGathered();
  if (!gathers) return false;
  if (!gathered) since = event.timeStamp;
  gathered += event.key;
  clearTimeout(timer);
  timer = setTimeout(typeGathered, 2 * GAP_MS);
  event.preventDefault();
  return true;
}

/** The end of the search field's text that it does not show yet. */
export function gatheredText(): string {
  return gathered;
}

export function takeGathered(): string {
  const text = gathered;
  gathered = '';
  return text;
}

export function watchGathered(): void {
  searchField()?.addEventListener('beforeinput', gatherInput);
  searchField()?.addEventListener('blur', typeGathered);
  document.addEventListener('pointerdown', typeGathered, { capture: true });
}

/** A character may come without a key, as the separator in a marking code does. It must not overtake the others. */
function gatherInput(input: InputEvent): void {
  if (!gathered || input.inputType !== 'insertText') return;
  gathered += input.data ?? '';
  input.preventDefault();
}

/** Text that the field has begun, and that no trap or window has a claim on. */
function isTypedAtEnd(): boolean {
  const field = searchField();
  if (!field?.value || document.activeElement !== field || !document.hasFocus()) return false;
  return field.selectionStart === field.value.length && !_scannerBuffer && openWindows().length === 0;
}

function typeGathered(): void {
  const field = searchField();
  if (!gathered || !field) return;
  field.value += takeGathered();
  field.dispatchEvent(new Event('input', { bubbles: true }));
}
