import { find } from '../../lib/dom.ts';
import { isCharacter, numberKey, take } from '../../lib/keys.ts';
import { isOpen } from '../../lib/windows.ts';
import { applyQuantity, numpadClear, numpadPress, qtyField } from './window.ts';

/**
 * A quantity fits into 6 digits, the shortest barcode has 8: the 7th digit is a scanner's. Speed would not tell,
 * for slow scanners pause like hands.
 */
const QTY_MAX_TYPED_DIGITS = 6;

/** The digits' keys since the field was empty: it drops zeros at the beginning, but a code may begin with them. */
let typed = '';

/** The window's step of the key router; true when it took the key. */
export function _handleQtyModalKeydown(event: KeyboardEvent): boolean {
  const field = qtyField();
  // While a scan is being collected the window stands aside: the rest belongs to it.
  if (!field || !isOpen('qtyModal') || _scannerBuffer) return false;

  const key = numberKey(event);
  if (/^[0-9.,]$/.test(key)) {
    const digits = digitsBefore(field);
    if (digits.length >= QTY_MAX_TYPED_DIGITS) return _qtyHandoffToScanner(field);
    take(event);
    const isPoint = !/\d/.test(key);
    typed = isPoint ? digits : digits + key;
    if (!isPoint) numpadPress(key);
    else if (!find('numpadDot')?.hidden) numpadPress('.');
    return true;
  }
  if (event.key === 'Backspace') {
    take(event);
    numpadClear();
    return true;
  }
  if (event.key === 'Enter') {
    take(event);
    applyQuantity();
    return true;
  }
  if (!isCharacter(event)) return false;
  // A letter may begin a scan (a link, a code typed in another layout); any other sign is a missed key.
  if (event.key.toLowerCase() !== event.key.toUpperCase()) return _qtyHandoffToScanner(field);
  take(event);
  return true;
}

function digitsBefore(field: HTMLInputElement): string {
  const shown = field.value.replace(/\D/g, '');
  const isTyped = shown !== '' && Number(shown) === Number(typed);
  return isTyped && typed.length > shown.length ? typed : shown;
}

/** What was typed so far was the beginning of a code. The key that showed it goes on to the scanner trap. */
function _qtyHandoffToScanner(field: HTMLInputElement): false {
  _scannerBuffer += digitsBefore(field);
  field.value = '';
  return false;
}
