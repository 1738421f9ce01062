/** What comes back, how much of it, and why. A row that is taken off keeps its quantity. */
import { make } from '../../../lib/elements.ts';
import { find } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { thousandths } from '../../lib/line.ts';
import { drawRefund } from './draw.ts';
import { editableRows } from './state.ts';
import { leastOf, possibleQuantity, type RefundRow, stepOf } from './sums.ts';

function change(index: number, changes: (row: RefundRow) => Partial<RefundRow>): void {
  const row = editableRows()[index];
  if (!row) return;
  Object.assign(row, changes(row));
  drawRefund();
}

export const restoreRefundItem = (index: number) => change(index, () => ({ selected: true }));
export const removeRefundItem = (index: number) => change(index, () => ({ selected: false }));
export const toggleRefundItem = (index: number) => change(index, (row) => ({ selected: !row.selected }));

export function refundSelectAll(): void {
  for (const row of editableRows()) Object.assign(row, { selected: true, refundQuantity: row.quantity });
  drawRefund();
}

export function changeRefundQty(index: number, delta: number): void {
  change(index, (row) => {
    const refundQuantity = thousandths(row.refundQuantity + delta * stepOf(row));
    return refundQuantity >= leastOf(row) && refundQuantity <= row.quantity ? { refundQuantity } : {};
  });
}

export function setRefundQty(index: number, value: unknown): void {
  change(index, (row) => ({ refundQuantity: possibleQuantity(row, value) }));
}

const reasons = () => find<HTMLSelectElement>('refundReason');

export const chosenReason = () => reasons()?.value.trim() ?? '';

export function refundPickReason(value: string): void {
  const select = reasons();
  if (select) select.value = value;
  dropFocus();
  _syncRefundReasonChips();
}

export function _syncRefundReasonChips(): void {
  const chips = [...(reasons()?.options ?? [])].map(({ value, text, selected }) =>
    make(
      'button',
      {
        type: 'button',
        className: `refund-reason${selected ? ' active' : ''}`,
        onclick: () => refundPickReason(value),
      },
      text,
    ),
  );
  find('refundReasonChips')?.replaceChildren(...chips);
}
