/** The number keys of these windows have their twins on the keyboard. A scan over the window remains a scan. */
import { find } from '../../lib/dom.ts';
import { takesText } from '../../lib/focus.ts';
import { isCharacter, numberKey, take } from '../../lib/keys.ts';
import { openWindows } from '../../lib/windows.ts';
import {
  applyCartDiscount,
  applyItemDiscount,
  discountNumpadClear,
  discountNumpadPress,
} from '../pos-discounts/index.ts';
import { _collectScan } from '../pos-keys/index.ts';
import { applyChangePrice, changePriceNumpadClear, changePriceNumpadPress } from './price.ts';
import { addUniversalProduct, universalNumpadClear, universalNumpadPress } from './universal.ts';

/** The shortest barcode has one digit more, and no price so many. */
const MOST_DIGITS = 7;
/** After a longer pause another number begins, or another code. */
const PAUSE_MS = 300;
/** No hand presses Enter so soon after a digit. */
const SCANNERS_ENTER_MS = 80;

interface NumberWindow {
  field: string;
  press(key: string): void;
  erase(): void;
  apply(): void;
}

// Arrow functions: the script of the discounts loads later.
const windows: Record<string, NumberWindow> = {
  universalProductModal: {
    field: 'universalPriceInput',
    press: universalNumpadPress,
    erase: universalNumpadClear,
    apply: addUniversalProduct,
  },
  changePriceModal: {
    field: 'changePriceInput',
    press: changePriceNumpadPress,
    erase: changePriceNumpadClear,
    apply: applyChangePrice,
  },
  itemDiscountModal: {
    field: 'itemDiscountInput',
    press: (key) => discountNumpadPress(key, 'item'),
    erase: () => discountNumpadClear('item'),
    apply: () => applyItemDiscount(),
  },
  cartDiscountModal: {
    field: 'cartDiscountInput',
    press: (key) => discountNumpadPress(key, 'cart'),
    erase: () => discountNumpadClear('cart'),
    apply: () => applyCartDiscount(),
  },
};

/** The characters since the last pause, and what the field held before them. */
let typed = '';
let before = '';
let lastAt = 0;

/** Ahead of the page's own keys, and of the button that was touched last: Enter would press it again. */
export function watchTypedNumbers(): void {
  document.addEventListener('keydown', typeNumber, { capture: true });
}

function typeNumber(event: KeyboardEvent): void {
  const [open, ...others] = openWindows();
  const target = windows[open?.id ?? ''];
  // A scan that is being collected gets its rest.
  if (!target || others.length > 0 || _scannerBuffer || takesText(document.activeElement)) return;
  const now = performance.now();
  const pause = now - lastAt;
  if (pause > PAUSE_MS) typed = '';

  if (event.key === 'Enter') {
    if (typed && pause < SCANNERS_ENTER_MS) leaveToScan(target);
    else {
      take(event);
      target.apply();
    }
  } else if (event.key === 'Backspace') {
    take(event);
    target.erase();
    typed = '';
  } else if (isCharacter(event)) {
    lastAt = now;
    const key = numberKey(event).replace(',', '.');
    if (!/[\d.]/.test(key) || typed.length >= MOST_DIGITS) {
      leaveToScan(target);
      return;
    }
    take(event);
    if (!typed) before = textIn(target);
    typed += key;
    target.press(key);
  }
}

/** What looked like a number was the beginning of a code; this key and the next ones follow it. */
function leaveToScan(target: NumberWindow): void {
  if (!typed) return;
  while (textIn(target)) target.erase();
  for (const key of before) target.press(key);
  _collectScan(typed);
  typed = '';
}

function textIn({ field }: NumberWindow): string {
  return find<HTMLInputElement>(field)?.value ?? '';
}
