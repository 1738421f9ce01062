/** The rows and sums of the refund window. */
import { make } from '../../../lib/elements.ts';
import { amountOf, setAmount, tenge, tengeNodes } from '../../lib/amounts.ts';
import { find, setShown, setText } from '../../lib/dom.ts';
import { formatWeight } from '../../lib/format.ts';
import { icon } from '../../lib/parts.ts';
import { isSecondTouch } from '../pos-keys/index.ts';
import { saleInWindow } from './state.ts';
import { calcRefundItemSum, type RefundRow, refundSums, refundWays, stepOf } from './sums.ts';

export function drawRefund(): void {
  renderRefundItems();
  updateRefundTotal();
  find('refundModal')?.classList.toggle('busy', isProcessingRefund);
  const isFixed = isProcessingRefund || Boolean(saleInWindow()?.isLocked);
  for (const part of document.querySelectorAll<HTMLElement>('.refund-choice')) part.inert = isFixed;
}

/** Every product keeps its place and its height: nothing moves under her finger. */
function renderRefundItems(): void {
  const rows = saleInWindow()?.rows ?? [];
  find('refundItemsList')?.replaceChildren(
    ...rows.map((row, index) => (row.selected ? chosenRow(row, index) : soldRow(row, index))),
  );
}

let newForMs = 0;
/** Who counts with "−" and "+" touches sooner than somebody who means "×". */
const STEP_MS = 350;

/**
 * What it does may put other keys under the finger: for so long a second touch there presses none of them, and this one
 * for `mostMs`.
 */
export function refundTouch(
  act: () => void,
  nextMs = 0,
  mostMs = Number.POSITIVE_INFINITY,
): (click: MouseEvent) => void {
  return (click) => {
    const isStray = isSecondTouch(click, Math.min(newForMs, mostMs));
    newForMs = isStray ? 0 : nextMs;
    if (!isStray) act();
  };
}

const nameOf = (row: RefundRow) =>
  make(
    'span',
    {},
    make('span', { className: 'refund-name' }, row.name),
    make('small', {}, `продано ${formatWeight(row.quantity)} × ${tenge(row.price)}`),
  );

function iconKey(sign: string, ariaLabel: string, onclick: (click: MouseEvent) => void, disabled = false) {
  return make(
    'button',
    { type: 'button', className: 'refund-key', ariaLabel, onclick, disabled },
    icon(sign),
  );
}

function chosenRow(row: RefundRow, index: number): HTMLElement {
  const box = make(
    'button',
    {
      type: 'button',
      className: 'refund-quantity',
      onclick: refundTouch(() => window.openRefundNumpad?.(index)),
    },
    make('b', {}, formatWeight(row.refundQuantity)),
    make('small', {}, `/${formatWeight(row.quantity)}`),
  );
  box.dataset.index = String(index);
  const change = (delta: number) => refundTouch(() => window.changeRefundQty?.(index, delta), 0, STEP_MS);
  const takeOff = refundTouch(() => window.removeRefundItem?.(index), 600);
  return make(
    'div',
    { className: 'refund-row refund-choice chosen' },
    nameOf(row),
    iconKey('x', 'Не возвращать', takeOff),
    make(
      'div',
      { className: 'refund-stepper' },
      iconKey('minus', 'Меньше', change(-1), row.refundQuantity <= stepOf(row)),
      box,
      iconKey('plus', 'Больше', change(1), row.refundQuantity >= row.quantity),
    ),
    make('b', {}, ...tengeNodes(calcRefundItemSum(row))),
  );
}

function soldRow(row: RefundRow, index: number): HTMLElement {
  const onclick = refundTouch(() => window.restoreRefundItem?.(index), 600);
  return make(
    'button',
    { type: 'button', className: 'refund-row refund-choice', onclick },
    nameOf(row),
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
  const chosen = rows.filter((row) => row.selected);
  setText('refundCount', `${chosen.length} из ${rows.length}`);
  setAmount('refundTotal', sums.total);
  setText('refundSubmitSum', sums.total > 0 ? ` · ${tenge(sums.total)}` : '');
  find('refundSubmitBtn')?.classList.toggle('idle', chosen.length === 0);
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
