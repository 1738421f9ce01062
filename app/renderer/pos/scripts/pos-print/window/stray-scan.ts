/**
 * Handles scans while the printer's window is open. A scan ends with Enter, which saves the field with the
 * cursor. So a barcode would replace the printer's address or its character table.
 */
import { isEditableTextField } from '../../../lib/focus.ts';
import { isCharacterKey } from '../../../lib/keys.ts';
import { keyRun, searchScannedGoods } from '../../pos-keys/index.ts';
import { WINDOW_ID } from './controls.ts';

const MIN_CODE_LENGTH = 8;
/** Keys that follow each other at least this fast come from a scanner. A person needs 80 ms and more. */
const SCAN_MS_PER_KEY = 50;

/** The text of the field before the last series of keys. */
let textBeforeKeys = '';

/**
 * If the cursor is in a field, removes a scan from that field and searches for the scanned goods instead.
 * Returns whether it was a scan.
 */
export function takeScanOutOfField(event: KeyboardEvent): boolean {
  const field = document.activeElement;
  if (!(field instanceof HTMLInputElement && isEditableTextField(field) && field.closest(`#${WINDOW_ID}`)))
    return false;
  const { text, textByKeyPosition, perKey } = keyRun();
  if (isCharacterKey(event) && text.length === 1) textBeforeKeys = field.value;
  if (event.key !== 'Enter' || text.length < MIN_CODE_LENGTH) return false;
  // No field of this window needs such a long number. So a number is a scan, even from a slow scanner.
  const isNumber = /^\d+$/.test(textByKeyPosition);
  if (!isNumber && perKey > SCAN_MS_PER_KEY) return false;
  field.value = textBeforeKeys;
  // Save the field now. The cashier may have typed something before the scan.
  field.dispatchEvent(new Event('change', { bubbles: true }));
  searchScannedGoods(isNumber ? textByKeyPosition : text);
  return true;
}
