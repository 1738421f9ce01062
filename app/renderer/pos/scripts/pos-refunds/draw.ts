/** The rows and sums of the refund window. */
import { make } from '../../../lib/elements.ts';
import { amountOf, setAmount, tenge, tengeNodes } from '../../lib/amounts.ts';
import { find, setShown, setText } from '../../lib/dom.ts';
import { formatWeight } from '../../lib/format.ts';
import { icon } from '../../lib/parts.ts';
import { saleInWindow } from './state.ts';
import { calcRefundItemSum, type RefundRow, refundSums, refundWays, stepOf } from './sums.ts';

export function drawRefund(): void {
  renderRefundItems();
  updateRefundTotal();
  find('refundModal')?.classList.toggle('busy', isProcessingRefund);
  const isFixed = isProcessingRefund || Boolean(saleInWindow()?.isLocked);
  for (const part of document.querySelectorAll<HTMLElement>('.refund-choice')) part.inert = isFixed;
}

/** Nothing moves under her finger: what goes from one list to the other leaves a gap. */
function renderRefundItems(): void {
  const rows = [...(saleInWindow()?.rows ?? []).entries()];
  const chosen = rows.filter(([, row]) => row.selected || row.isTakenOff);
  find('refundChosen')?.replaceChildren(...chosen.map(([index, row]) => chosenRow(row, index)));
  find('refundSold')?.replaceChildren(...rows.map(([index, row]) => soldRow(row, index)));
  const size = `--lines: ${rows.length}; --rows: ${Math.ceil(rows.length / 2)}`;
  find('refundItemsList')!.style.cssText = size;
}

const nameOf = (row: RefundRow) => make('span', { className: 'refund-name' }, row.name);
const hintOf = (row: RefundRow) =>
  make('small', {}, `продано ${formatWeight(row.quantity)} × ${tenge(row.price)}`);

function iconKey(sign: string, ariaLabel: string, onclick: () => void, disabled = false): HTMLElement {
  return make(
    'button',
    { type: 'button', className: 'refund-key', ariaLabel, onclick, disabled },
    icon(sign),
  );
}

function chosenRow(row: RefundRow, index: number): HTMLElement {
  const box = make(
    'button',
    { type: 'button', className: 'refund-quantity', onclick: () => window.openRefundNumpad?.(index) },
    make('b', {}, formatWeight(row.refundQuantity)),
    make('small', {}, `/${formatWeight(row.quantity)}`),
  );
  box.dataset.index = String(index);
  const change = (delta: number) => () => window.changeRefundQty?.(index, delta);
  return make(
    'div',
    { className: `refund-row${row.selected ? '' : ' refund-gap'}` },
    make('div', {}, nameOf(row), hintOf(row)),
    make(
      'div',
      { className: 'refund-stepper' },
      iconKey('minus', 'Меньше', change(-1), row.refundQuantity <= stepOf(row)),
      box,
      iconKey('plus', 'Больше', change(1), row.refundQuantity >= row.quantity),
    ),
    make('b', { className: 'refund-row-sum' }, ...tengeNodes(calcRefundItemSum(row))),
    iconKey('x', 'Не возвращать', () => window.removeRefundItem?.(index)),
  );
}

function soldRow(row: RefundRow, index: number): HTMLElement {
  return make(
    'button',
    {
      type: 'button',
      className: `refund-sold-row${row.selected ? ' refund-gap' : ''}`,
      onclick: () => window.restoreRefundItem?.(index),
    },
    nameOf(row),
    hintOf(row),
    make('b', {}, '+ Вернуть'),
  );
}

const figure = (name: string, amount: (Node | string)[]) =>
  make('div', { className: 'figure' }, make('span', {}, name), make('b', {}, ...amount));

function updateRefundTotal(): void {
  const opened = saleInWindow();
  if (!opened) return;
  const { rows, sale } = opened;
  const sums = refundSums(rows, sale);
  setAmount('refundTotal', sums.total);
  setText('refundSubmitSum', sums.total > 0 ? ` · ${tenge(sums.total)}` : '');
  find('refundSubmitBtn')?.classList.toggle('idle', !rows.some((row) => row.selected));
  setShown('refundServiceFeeRow', sums.fee > 0);
  find('refundServiceFeeRow')?.replaceChildren(
    figure(sale.service_fee_name || 'Обслуживание', tengeNodes(sums.fee, '+')),
  );
  find('refundMethodSplit')?.replaceChildren(
    ...refundWays(sale, sums).map(([name, amount]) => figure(name, tengeNodes(amount))),
  );

  const remaining = Math.max(0, amountOf(sale.debt_amount) - amountOf(sale.debt_paid));
  const fromDebt = Math.min(sums.total, remaining);
  setAmount('refundDebtTotal', sale.debt_amount);
  setAmount('refundDebtPaid', sale.debt_paid);
  setAmount('refundDebtRemaining', remaining);
  setAmount('refundFromDebt', fromDebt);
  setAmount('refundToCash', sums.total - fromDebt);
}
