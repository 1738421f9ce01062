/** The window's fields are saved at Enter, and a scan ends with one: it would cost the printer its address or its table. */
import { isEditableTextField } from '../../../lib/focus.ts';
import { isCharacterKey } from '../../../lib/keys.ts';
import { keyRun, searchScannedGoods } from '../../pos-keys/index.ts';
import { WINDOW_ID } from './controls.ts';

const MIN_CODE_LENGTH = 8;
/** A hand needs 80 and more. */
const SCAN_MS_PER_KEY = 50;

/** What the field held before the latest run of keys. */
let textBeforeKeys = '';

/** Takes a scan back out of the field with the cursor. It goes to the goods, as it does without a cursor. */
export function takeScanOutOfField(event: KeyboardEvent): boolean {
  const field = document.activeElement;
  if (!(field instanceof HTMLInputElement && isEditableTextField(field) && field.closest(`#${WINDOW_ID}`)))
    return false;
  const { text, textByKeyPosition, perKey } = keyRun();
  if (isCharacterKey(event) && text.length === 1) textBeforeKeys = field.value;
  if (event.key !== 'Enter' || text.length < MIN_CODE_LENGTH) return false;
  // No field here takes a number that long, so a slow scanner is known too.
  const isNumber = /^\d+$/.test(textByKeyPosition);
  if (!isNumber && perKey > SCAN_MS_PER_KEY) return false;
  field.value = textBeforeKeys;
  // What a hand typed before it may not be saved yet.
  field.dispatchEvent(new Event('change', { bubbles: true }));
  searchScannedGoods(isNumber ? textByKeyPosition : text);
  return true;
}
