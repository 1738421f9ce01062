/** The window's fields are saved at Enter, and a scan ends with one: it would cost the printer its address or its table. */
import { takesText } from '../../../lib/focus.ts';
import { isCharacter } from '../../../lib/keys.ts';
import { keyRun, searchScannedGoods } from '../../pos-keys/index.ts';
import { WINDOW } from './controls.ts';

const SHORTEST_CODE = 8;
/** A hand needs 80 and more. */
const SCAN_MS_PER_KEY = 50;

/** What the field held before the latest run of keys. */
let earlier = '';

/** Takes a scan back out of the field with the cursor. It goes to the goods, as it does without a cursor. */
export function takeScanBack(event: KeyboardEvent): boolean {
  const field = document.activeElement;
  if (!(field instanceof HTMLInputElement && takesText(field) && field.closest(`#${WINDOW}`))) return false;
  const { text, byPlace, perKey } = keyRun();
  if (isCharacter(event) && text.length === 1) earlier = field.value;
  if (event.key !== 'Enter' || text.length < SHORTEST_CODE) return false;
  // No field here takes a number that long, so a slow scanner is known too.
  const isNumber = /^\d+$/.test(byPlace);
  if (!isNumber && perKey > SCAN_MS_PER_KEY) return false;
  field.value = earlier;
  // What a hand typed before it may not be saved yet.
  field.dispatchEvent(new Event('change', { bubbles: true }));
  searchScannedGoods(isNumber ? byPlace : text);
  return true;
}
