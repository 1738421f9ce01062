/** The window's text fields. */
import { isProductCode } from '../../../lib/barcode.ts';
import { isDesktop } from '../../../lib/context.ts';
import { findById, isVisible } from '../../../lib/dom.ts';
import { fieldText, setFieldText } from '../../../lib/fields.ts';
import { HAND_KEY_MS, SCANNER_KEY_MS } from '../../../lib/keys.ts';
import { withoutSeparators } from '../../../lib/mark-code.ts';
import { openVirtualKeyboardFor } from '../../pos-keyboard/index.ts';
import { keyRun, searchScannedGoods } from '../../pos-keys/index.ts';

const FOCUS_DELAY_MS = 50;
/** The shop's own goods have short ones, but none that could be a phone number. */
const SHOP_CODE = /^(?![78]?7\d{9}$)\d{4,}$/;

export const trimmedFieldText = (id: string) => fieldText(id).trim();
export const isKeyboardOpen = () => document.body.classList.contains('vk-open');

/** The field that she is most likely to fill next. */
export function nextFieldToFill(): string {
  if (isVisible(findById('loySearchInput'))) return 'loySearchInput';
  return trimmedFieldText('loyNewName') ? 'loyNewPhone' : 'loyNewName';
}

/** At Enter: goods that were scanned into this field. Nobody would see that they are missing in the receipt. */
export function takeScannedGoods(id: string): boolean {
  const { text, textByKeyPosition, perKey } = keyRun();
  // The end of a phone number may come quickly, too.
  const isScanned =
    perKey < HAND_KEY_MS &&
    (isProductCode(textByKeyPosition) || (perKey < SCANNER_KEY_MS && SHOP_CODE.test(textByKeyPosition)));
  if (!isScanned) return false;
  const all = withoutSeparators(fieldText(id));
  setFieldText(id, all.endsWith(text) ? all.slice(0, -text.length) : '');
  searchScannedGoods(textByKeyPosition);
  focusSoon(id);
  return true;
}

/** An open keyboard types where the cursor is. */
export function loyFollowFocus(id: string): void {
  if (isKeyboardOpen() && _vkTargetInputId !== id) openVirtualKeyboardFor(id);
}

/** Also when the on-screen keyboard closes, whose blur is made by hand. Never in a browser: a tablet's own would rise. */
export function focusSoon(id: string): void {
  loyFollowFocus(id);
  if (!isDesktop()) return;
  setTimeout(() => isVisible(findById(id)) && findById(id)?.focus(), FOCUS_DELAY_MS);
}
