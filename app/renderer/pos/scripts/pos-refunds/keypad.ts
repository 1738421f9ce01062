/**
 * The keypad for the quantity of a row. It covers "Оформить возврат", so that nobody sends a half-typed
 * number.
 */
import { findById, setShown } from '../../lib/dom.ts';
import { isWeightUnit } from '../../lib/format.ts';
import {
  continueOrRestartNumber,
  type NumberOrigin,
  numberOriginOf,
  setNumberOrigin,
} from '../../lib/number-origin.ts';
import type { NumberField } from '../../lib/window-rules.ts';
import { removeRefundItem, setRefundQty } from './choice.ts';
import { editableRows } from './window-state.ts';

let activeNumpadIndex: number | null = null;
let numpadBuffer = '';

const activeRow = () => editableRows()[activeNumpadIndex ?? -1];

function showBuffer(buffer: string, origin: NumberOrigin | null = null): void {
  numpadBuffer = buffer;
  setNumberOrigin('numpadDisplay', origin);
  const display = findById<HTMLInputElement>('numpadDisplay');
  if (display) display.value = buffer;
}

function setKeypadRow(index: number | null): void {
  activeNumpadIndex = index;
  setShown('refundNumpadPopup', index !== null);
  for (const box of document.querySelectorAll<HTMLElement>('.refund-quantity')) {
    box.parentElement?.classList.toggle('typed', box.dataset.index === String(index));
  }
}

export function openRefundNumpad(index: number): void {
  const row = editableRows()[index];
  // The touch that opens the keypad first confirms the number that was typed before. If that was 0 for this
  // row, the row is no longer chosen.
  if (!row?.selected) return;
  setKeypadRow(index);
  showBuffer(String(row.refundQuantity), 'till');
  findById('refundNumpadDot')?.replaceChildren(isWeightUnit(row.unit) ? '.' : '');
}

export function refundNumpadInput(key: string): void {
  const row = activeRow();
  if (!row) return;
  // The first key replaces the old quantity: ".5" after 2 kg means 0.5 kg, not 2.5 kg.
  const isAsOpened = numberOriginOf('numpadDisplay') === 'till';
  const before = isAsOpened
    ? ''
    : continueOrRestartNumber('numpadDisplay', numpadBuffer, key).replace(/^0$/, '');
  if (key === '.' && before.includes('.')) return;
  const typed = key === '.' ? `${before || '0'}.` : before + key;
  // Scales never show the same weight twice. So the cashier can type up to 10 % more than was sold, but only
  // the sold weight is refunded.
  const maxQuantity = isWeightUnit(row.unit) ? row.quantity * 1.1 : row.quantity;
  if (Number(typed) > maxQuantity || numberOriginOf('numpadDisplay') === 'most')
    showBuffer(String(row.quantity), 'most');
  else showBuffer(typed);
}

export function refundNumpadClear(): void {
  showBuffer('');
}

export function refundNumpadConfirm(): void {
  if (activeNumpadIndex === null) return;
  // An empty field changes nothing. A 0 means that nothing of this row is returned.
  if (numpadBuffer && !Number(numpadBuffer)) removeRefundItem(activeNumpadIndex);
  else setRefundQty(activeNumpadIndex, numpadBuffer);
  closeRefundNumpad();
}

export function closeRefundNumpad(): void {
  setKeypadRow(null);
  showBuffer('');
}

/** While the keypad is open, the keyboard types into it, too. */
export function keypadNumberField(): NumberField | undefined {
  const row = activeRow();
  return (
    row && {
      field: 'numpadDisplay',
      press: refundNumpadInput,
      erase: () => showBuffer(continueOrRestartNumber('numpadDisplay', numpadBuffer, 'back').slice(0, -1)),
      clear: refundNumpadClear,
      allowsPoint: isWeightUnit(row.unit),
      remember() {
        const [buffer, origin] = [numpadBuffer, numberOriginOf('numpadDisplay')];
        return () => showBuffer(buffer, origin);
      },
    }
  );
}

// A touch outside the keypad confirms the number first. The touched button then works with this quantity.
document.addEventListener(
  'click',
  ({ target }) => {
    if (target instanceof Element && !target.closest('#refundNumpadPopup')) refundNumpadConfirm();
  },
  { capture: true },
);
