/** The window's text fields. */
import { isDesktop } from '../../../lib/context.ts';
import { find, isVisible } from '../../../lib/dom.ts';
import { fieldText } from '../../../lib/fields.ts';
import { openVirtualKeyboardFor } from '../../pos-keyboard/index.ts';

const FOCUS_DELAY_MS = 50;

export const textIn = (id: string) => fieldText(id).trim();
export const hasKeyboard = () => document.body.classList.contains('vk-open');

/** The field that she is most likely to fill next. */
export function nextField(): string {
  if (isVisible(find('loySearchInput'))) return 'loySearchInput';
  return textIn('loyNewName') ? 'loyNewPhone' : 'loyNewName';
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
