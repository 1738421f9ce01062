/**
 * What the cashier chooses for a refund: the rows, their quantities and the reason. A row that is no longer
 * chosen keeps its quantity.
 */
import { makeElement } from '../../../lib/elements.ts';
import { findById } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { roundToThousandths } from '../../lib/line.ts';
import { drawRefund } from './draw.ts';
import { minQuantity, possibleQuantity, quantityStep, type RefundRow } from './sums.ts';
import { editableRows } from './window-state.ts';

/**
 * `changes` gets the row as it is now and returns only the fields to overwrite. They are written
 * into the row object itself, so every reader of the rows sees them. An index without an editable
 * row does nothing, and an empty object changes nothing but still redraws the window.
 */
function changeRow(index: number, changes: (row: RefundRow) => Partial<RefundRow>): void {
  const row = editableRows()[index];
  if (!row) return;
  Object.assign(row, changes(row));
  drawRefund();
}

export const restoreRefundItem = (index: number) => changeRow(index, () => ({ selected: true }));
export const removeRefundItem = (index: number) => changeRow(index, () => ({ selected: false }));
export const toggleRefundItem = (index: number) => changeRow(index, (row) => ({ selected: !row.selected }));

/**
 * Goes back to the full sold quantity even in rows where a smaller one was set. It writes to the
 * rows directly, so that the window is drawn once and not once per row.
 */
export function refundSelectAll(): void {
  for (const row of editableRows()) Object.assign(row, { selected: true, refundQuantity: row.quantity });
  drawRefund();
}

/**
 * `delta` counts steps, not units. A step that would leave the range is dropped, not cut to the
 * limit. The rounding matters at the upper end: 0.2 + 0.1 gives 0.30000000000000004, which would
 * count as more than a sold 0.3.
 */
export function changeRefundQty(index: number, delta: number): void {
  changeRow(index, (row) => {
    const refundQuantity = roundToThousandths(row.refundQuantity + delta * quantityStep(row));
    return refundQuantity >= minQuantity(row) && refundQuantity <= row.quantity ? { refundQuantity } : {};
  });
}

export function setRefundQty(index: number, value: unknown): void {
  changeRow(index, (row) => ({ refundQuantity: possibleQuantity(row, value) }));
}

const reasonSelect = () => findById<HTMLSelectElement>('refundReason');

export const chosenReason = () => reasonSelect()?.value.trim() ?? '';

export function refundPickReason(value: string): void {
  const select = reasonSelect();
  if (select) select.value = value;
  dropFocus();
  _syncRefundReasonChips();
}

/**
 * The select holds the choice, and the chips only mirror its options. Setting `value` from a
 * script fires no change event, so whoever sets it must call this afterwards.
 */
export function _syncRefundReasonChips(): void {
  const chips = [...(reasonSelect()?.options ?? [])].map(({ value, text, selected }) =>
    makeElement(
      'button',
      {
        type: 'button',
        className: `refund-reason${selected ? ' active' : ''}`,
        onclick: () => refundPickReason(value),
      },
      text,
    ),
  );
  findById('refundReasonChips')?.replaceChildren(...chips);
}
