/** The keys for a row's quantity. They cover "Оформить возврат": nothing is sent while a number is half typed. */
import { find, setShown } from '../../lib/dom.ts';
import { isWeightUnit } from '../../lib/format.ts';
import { continued, markOwn, type Own, ownOf } from '../../lib/own-number.ts';
import type { NumberField } from '../../lib/window-rules.ts';
import { removeRefundItem, setRefundQty } from './choice.ts';
import { editableRows } from './state.ts';

let activeNumpadIndex: number | null = null;
let numpadBuffer = '';

const activeRow = () => editableRows()[activeNumpadIndex ?? -1];

function show(buffer: string, own: Own | null = null): void {
  numpadBuffer = buffer;
  markOwn('numpadDisplay', own);
  const display = find<HTMLInputElement>('numpadDisplay');
  if (display) display.value = buffer;
}

function aimAt(index: number | null): void {
  activeNumpadIndex = index;
  setShown('refundNumpadPopup', index !== null);
  for (const box of document.querySelectorAll<HTMLElement>('.refund-quantity')) {
    box.parentElement?.classList.toggle('typed', box.dataset.index === String(index));
  }
}

export function openRefundNumpad(index: number): void {
  const row = editableRows()[index];
  // The touch that took it off had still found the old key.
  if (!row?.selected) return;
  aimAt(index);
  show(String(row.refundQuantity), 'till');
  find('refundNumpadDot')?.replaceChildren(isWeightUnit(row.unit) ? '.' : '');
}

export function refundNumpadInput(key: string): void {
  const row = activeRow();
  if (!row) return;
  // ".5" of 2 kg is half a kilo, not 2.5.
  const isAsOpened = ownOf('numpadDisplay') === 'till';
  const before = isAsOpened ? '' : continued('numpadDisplay', numpadBuffer, key).replace(/^0$/, '');
  if (key === '.' && before.includes('.')) return;
  const typed = key === '.' ? `${before || '0'}.` : before + key;
  // Scales never show the same weight twice: what is a little too much stays as it is typed, and less goes back.
  const most = isWeightUnit(row.unit) ? row.quantity * 1.1 : row.quantity;
  if (Number(typed) > most || ownOf('numpadDisplay') === 'most') show(String(row.quantity), 'most');
  else show(typed);
}

export function refundNumpadClear(): void {
  show('');
}

export function refundNumpadConfirm(): void {
  if (activeNumpadIndex === null) return;
  // What was erased says nothing. A 0 says that nothing of it comes back.
  if (numpadBuffer && !Number(numpadBuffer)) removeRefundItem(activeNumpadIndex);
  else setRefundQty(activeNumpadIndex, numpadBuffer);
  closeRefundNumpad();
}

export function closeRefundNumpad(): void {
  aimAt(null);
  show('');
}

/** The keyboard types here, too, while the keypad is open. */
export function keypadNumber(): NumberField | undefined {
  const row = activeRow();
  return (
    row && {
      field: 'numpadDisplay',
      press: refundNumpadInput,
      erase: () => show(continued('numpadDisplay', numpadBuffer, 'back').slice(0, -1)),
      clear: refundNumpadClear,
      point: isWeightUnit(row.unit),
      remember() {
        const [buffer, own] = [numpadBuffer, ownOf('numpadDisplay')];
        return () => show(buffer, own);
      },
    }
  );
}

// Ahead of the key that was touched, which then works on the new quantity.
document.addEventListener(
  'click',
  ({ target }) => {
    if (target instanceof Element && !target.closest('#refundNumpadPopup')) refundNumpadConfirm();
  },
  { capture: true },
);
