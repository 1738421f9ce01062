/** The window's text fields. */
import { isCode } from '../../../lib/barcode.ts';
import { isDesktop } from '../../../lib/context.ts';
import { find, isVisible } from '../../../lib/dom.ts';
import { fieldText, setFieldText } from '../../../lib/fields.ts';
import { HAND_MS, SCANNER_MS } from '../../../lib/keys.ts';
import { withoutSeparators } from '../../../lib/mark-code.ts';
import { openVirtualKeyboardFor } from '../../pos-keyboard/index.ts';
import { keyRun, searchScannedGoods } from '../../pos-keys/index.ts';

const FOCUS_DELAY_MS = 50;
/** The shop's own goods have short ones, but none that could be a phone number. */
const OWN_CODE = /^(?![78]?7\d{9}$)\d{4,}$/;

export const textIn = (id: string) => fieldText(id).trim();
export const hasKeyboard = () => document.body.classList.contains('vk-open');

/** The field that she is most likely to fill next. */
export function nextField(): string {
  if (isVisible(find('loySearchInput'))) return 'loySearchInput';
  return textIn('loyNewName') ? 'loyNewPhone' : 'loyNewName';
}

/** At Enter: goods that were scanned into this field. Nobody would see that they are missing in the receipt. */
export function takeGoods(id: string): boolean {
  const { text, byPlace, perKey } = keyRun();
  // The end of a phone number may come quickly, too.
  const isScanned = perKey < HAND_MS && (isCode(byPlace) || (perKey < SCANNER_MS && OWN_CODE.test(byPlace)));
  if (!isScanned) return false;
  const all = withoutSeparators(fieldText(id));
  setFieldText(id, all.endsWith(text) ? all.slice(0, -text.length) : '');
  searchScannedGoods(byPlace);
  focusSoon(id);
  return true;
}

/** An open keyboard types where the cursor is. */
export function loyFollowFocus(id: string): void {
  if (hasKeyboard() && _vkTargetInputId !== id) openVirtualKeyboardFor(id);
}

/** Also when the on-screen keyboard closes, whose blur is made by hand. Never in a browser: a tablet's own would rise. */
export function focusSoon(id: string): void {
  loyFollowFocus(id);
  if (!isDesktop()) return;
  setTimeout(() => isVisible(find(id)) && find(id)?.focus(), FOCUS_DELAY_MS);
}
