/** "КОЛИЧЕСТВО" and F4. Right behind a scan they mean its goods, and she types on as if the window were open. */
import { pause } from '../../../lib/pause.ts';
import type { CartLine } from '../../globals.ts';
import { fieldText } from '../../lib/fields.ts';
import { isWeightUnit } from '../../lib/format.ts';
import { HAND_MS } from '../../lib/keys.ts';
import { latestOnly } from '../../lib/latest.ts';
import { isOpen, openWindows } from '../../lib/windows.ts';
import { forgetKeys, isCodeUnderWay } from '../pos-keys/index.ts';
import { applyQuantity, numpadPress, openQtyModalForItem } from './window.ts';

const nextPress = latestOnly();
let isWaiting = false;
/** What she has ended with Enter before the window was there. */
let entered = '';

export async function showQuantityModal(): Promise<void> {
  const isLatest = nextPress();
  isWaiting = true;
  entered = '';
  const isEarly = isCodeUnderWay() || Boolean(window.goodsUnderWay?.());
  const line = await meantLine();
  if (!isLatest()) return;
  isWaiting = false;
  // The goods may have asked something themselves, such as a weight.
  if (!line || openWindows().length > 0) return;
  openQtyModalForItem(null, cart.indexOf(line));
  const typed = entered || fieldText('searchInput');
  if (!isEarly || !isOpen('qtyModal') || !isQuantity(typed)) return;
  window._clearPosSearchInput?.();
  // Its next digit is no code that goes on.
  forgetKeys();
  // One and a half pieces are no number: she is asked anew.
  if (!isWeightUnit(line.unit) && !/^\d+$/.test(typed)) return;
  for (const key of typed) numpadPress(key);
  if (entered) applyQuantity();
}

async function meantLine(): Promise<CartLine | undefined> {
  // Nor does she mean the line of before when nothing comes of the code.
  if (isCodeUnderWay()) selectedIndex = -1;
  await codeEnd();
  // What was typed and looked up is no quantity.
  if (window.goodsUnderWay?.()) window._clearPosSearchInput?.();
  const line = await new Promise<CartLine | undefined>((resolve) => window.forMeantLine?.(resolve));
  await codeEnd();
  return line;
}

async function codeEnd(): Promise<void> {
  while (isCodeUnderWay()) await pause(HAND_MS);
}

const isQuantity = (text: string) => /^\d{1,6}([.,]\d{0,3})?$/.test(text);

/** True when this is a quantity that she has typed too early. */
export function takeEarlyQuantity(text: string): boolean {
  if (!isWaiting || !isQuantity(text)) return false;
  entered = text;
  return true;
}
