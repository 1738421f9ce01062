/** The text fields of the window for members. Goods may be scanned into them by mistake. */
import { isProductCode } from '../../../lib/barcode.ts';
import { isDesktop } from '../../../lib/context.ts';
import { findById, isVisible } from '../../../lib/dom.ts';
import { fieldText, setFieldText } from '../../../lib/fields.ts';
import { HAND_KEY_MS, SCANNER_KEY_MS } from '../../../lib/keys.ts';
import { withoutSeparators } from '../../../lib/mark-code.ts';
import { openVirtualKeyboardFor } from '../../pos-keyboard/index.ts';
import { keyRun, searchScannedGoods } from '../../pos-keys/index.ts';

const FOCUS_DELAY_MS = 50;
/** The shop's own goods have short codes. But a text that could be a phone number is never such a code. */
const SHOP_CODE = /^(?![78]?7\d{9}$)\d{4,}$/;

export const trimmedFieldText = (id: string) => fieldText(id).trim();
export const isKeyboardOpen = () => document.body.classList.contains('vk-open');

/** The field that the cashier will probably fill next. */
export function nextFieldToFill(): string {
  if (isVisible(findById('loySearchInput'))) return 'loySearchInput';
  return trimmedFieldText('loyNewName') ? 'loyNewPhone' : 'loyNewName';
}

/**
 * Called at Enter. If goods were scanned into this field, they go to the receipt after all. Otherwise nobody
 * would notice that they are missing there.
 */
export function moveScanToProductSearch(id: string): boolean {
  const { text, textByKeyPosition, perKey } = keyRun();
  // Speed alone proves nothing, because a cashier may also type the end of a phone number quickly.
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

/** If the on-screen keyboard is open, it types into the field that has the cursor. */
export function loyFollowFocus(id: string): void {
  if (isKeyboardOpen() && _vkTargetInputId !== id) openVirtualKeyboardFor(id);
}

/**
 * Puts the cursor into the field after a short delay, also when the on-screen keyboard has just closed. Not
 * in a browser, because a tablet would open its own keyboard.
 */
export function focusSoon(id: string): void {
  loyFollowFocus(id);
  if (!isDesktop()) return;
  setTimeout(() => isVisible(findById(id)) && findById(id)?.focus(), FOCUS_DELAY_MS);
}
