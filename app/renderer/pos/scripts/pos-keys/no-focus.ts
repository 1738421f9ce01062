/**
 * After a print or a notice the window can receive keys while the page believes itself unfocused: the browser
 * then puts no character into the search field. This trap saves such scans and asks the host to mend the focus.
 */

import { isDesktop } from '../../lib/context.ts';
import { find, isVisible } from '../../lib/dom.ts';
import { isCharacter, take } from '../../lib/keys.ts';
import { keyRun } from './run.ts';
import { _deliverScannedValue, pressEnter } from './scanner.ts';

const NF_FLUSH_MS = 300;
/** A scanner needs a few milliseconds a character, a hand 80 and more. */
const NF_SCAN_MAX_MS_PER_CHAR = 30;
const NF_SCAN_MIN_LENGTH = 3;
const NF_HEAL_MIN_MS = 5000;

let _nfBuffer = '';
let _nfTimer: ReturnType<typeof setTimeout> | undefined;
let _nfHealAt = 0;

/** True when the key was taken: the field's own Enter would submit what it held before. */
export function handleNoFocusKeydownCapture(event: KeyboardEvent): boolean {
  const field = _nfActive(event);
  if (!field) return false;
  if (event.key === 'Enter' && _nfBuffer) _nfFlush(field, true);
  else if (event.key === 'Backspace') {
    if (_nfBuffer) _nfBuffer = _nfBuffer.slice(0, -1);
    else if (field.value) type(field, field.value.slice(0, -1));
  } else if (isCharacter(event)) {
    _nfBuffer += event.key;
    clearTimeout(_nfTimer);
    _nfTimer = setTimeout(() => _nfFlush(field, false), NF_FLUSH_MS);
  } else return false;
  take(event);
  return true;
}

/** The search field, while it holds a cursor that receives nothing. */
function _nfActive(event: KeyboardEvent): HTMLInputElement | null {
  // A code that began here ends here, even when the focus has come back in its middle.
  const isDeaf = !document.hasFocus() || _nfBuffer !== '';
  if (!isDesktop() || !isDeaf || event.ctrlKey || event.altKey || event.metaKey) return null;
  const field = find<HTMLInputElement>('searchInput');
  const ready = isVisible(field) && document.activeElement === field && !_scannerBuffer;
  return ready ? field : null;
}

function _nfFlush(field: HTMLInputElement, triggerEnter: boolean): void {
  clearTimeout(_nfTimer);
  const text = _nfBuffer;
  _nfBuffer = '';
  if (!text) return;
  _nfRequestHeal();
  const run = keyRun();
  // When the focus went in the middle of a code, the field has its beginning.
  const code = run.text.endsWith(text) ? run.text : text;
  if (code.length >= NF_SCAN_MIN_LENGTH && run.perKey <= NF_SCAN_MAX_MS_PER_CHAR) {
    _deliverScannedValue(code, triggerEnter, 'keyboard+nofocus');
    return;
  }
  // Typed by hand: it goes on where the field's text ends.
  field.value += text;
  if (triggerEnter) pressEnter(field.value);
  else window.handleSearch?.(field.value);
}

function type(field: HTMLInputElement, text: string): void {
  field.value = text;
  window.handleSearch?.(text);
}

/** The keys are proof that the window has the system's focus, so no other program is disturbed. */
function _nfRequestHeal(): void {
  const host = window.DesktopBridge;
  const now = Date.now();
  if (!host?.healWindowFocus || now - _nfHealAt < NF_HEAL_MIN_MS) return;
  _nfHealAt = now;
  host.healWindowFocus({ trigger: 'keys' }).catch(() => undefined);
}
