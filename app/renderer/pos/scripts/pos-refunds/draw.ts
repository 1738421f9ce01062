/** The rows and sums of the refund window. */
import { makeElement } from '../../../lib/elements.ts';
import { amountOrZero, formatTenge, setAmount, tengeNodes } from '../../lib/amounts.ts';
import { findById, setShown, setText } from '../../lib/dom.ts';
import { formatWeight } from '../../lib/format.ts';
import { icon } from '../../lib/small-elements.ts';
import { isSecondTouch } from '../pos-keys/index.ts';
import { calcRefundItemSum, quantityStep, type RefundRow, refundSums, refundWays } from './sums.ts';
import { saleInWindow } from './window-state.ts';

/**
 * Call this after any change to the rows or to `isProcessingRefund`. The rows must be built first:
 * they are new elements of the class `refund-choice`, and the loop at the end has to find them to
 * make them inert.
 */
export function drawRefund(): void {
  renderRefundItems();
  updateRefundTotal();
  findById('refundModal')?.classList.toggle('busy', isProcessingRefund);
  // The choice is fixed while a refund is being processed and for a locked sale. `inert` stops
  // touches and focus for a whole part, so the single buttons need no check of their own.
  const isFixed = isProcessingRefund || Boolean(saleInWindow()?.isLocked);
  for (const part of document.querySelectorAll<HTMLElement>('.refund-choice')) part.inert = isFixed;
}

/** Every product keeps its place and its height, so that nothing moves under the cashier's finger. */
function renderRefundItems(): void {
  // The index counts all rows, chosen or not. The buttons hand it back to the functions in
  // choice.ts, so rows must not be filtered before this `map`.
  const rows = saleInWindow()?.rows ?? [];
  findById('refundItemsList')?.replaceChildren(
    ...rows.map((row, index) => (row.selected ? drawChosenRow(row, index) : drawUnchosenRow(row, index))),
  );
}

/**
 * Shared by all buttons made with `refundTouch`, because the second touch usually lands on a
 * different button than the first. It holds the `nextMs` of the last touch that acted, or 0 after
 * a dropped one.
 */
let ignoreTouchMs = 0;
/** The longest time for which "−" and "+" ignore a second touch. A cashier who counts pieces is quick. */
const STEP_MS = 350;

/**
 * Makes the click handler of a button. `act` may put other buttons under the finger. So for the next
 * `nextMs`, all buttons ignore a second touch on the same spot. A button with `mostMs` ignores it for at most
 * `mostMs`.
 */
export function refundTouch(
  act: () => void,
  nextMs = 0,
  mostMs = Number.POSITIVE_INFINITY,
): (click: MouseEvent) => void {
  return (click) => {
    // Example: taking off a row sets 600. If "+" of another row is touched next, it compares with
    // min(600, 350) = 350 ms, while "+ Вернуть" compares with the full 600 ms. The time is set
    // before `act` runs, and a dropped touch sets it to 0, so the following touch is no longer
    // measured against the 600 ms.
    const isStray = isSecondTouch(click, Math.min(ignoreTouchMs, mostMs));
    ignoreTouchMs = isStray ? 0 : nextMs;
    if (!isStray) act();
  };
}

const drawRowName = (row: RefundRow) =>
  makeElement(
    'span',
    {},
    makeElement('span', { className: 'refund-name' }, row.name),
    makeElement('small', {}, `продано ${formatWeight(row.quantity)} × ${formatTenge(row.price)}`),
  );

function iconButton(sign: string, ariaLabel: string, onclick: (click: MouseEvent) => void, disabled = false) {
  return makeElement(
    'button',
    { type: 'button', className: 'refund-key', ariaLabel, onclick, disabled },
    icon(sign),
  );
}

/**
 * The handlers are looked up on `window` at the time of the click. choice.ts already imports this
 * file, so importing its functions here would make a circle.
 */
function drawChosenRow(row: RefundRow, index: number): HTMLElement {
  const quantityButton = makeElement(
    'button',
    {
      type: 'button',
      className: 'refund-quantity',
      onclick: refundTouch(() => window.openRefundNumpad?.(index)),
    },
    makeElement('b', {}, formatWeight(row.refundQuantity)),
    makeElement('small', {}, `/${formatWeight(row.quantity)}`),
  );
  // The keypad compares this with its own row index to mark the stepper whose quantity is being
  // typed.
  quantityButton.dataset.index = String(index);
  const changeBy = (delta: number) => refundTouch(() => window.changeRefundQty?.(index, delta), 0, STEP_MS);
  // The whole row then turns into the button "+ Вернуть". Without the 600 ms, a double touch on
  // "x" would take the row off and bring it back at once.
  const takeOff = refundTouch(() => window.removeRefundItem?.(index), 600);
  return makeElement(
    'div',
    { className: 'refund-row refund-choice chosen' },
    drawRowName(row),
    iconButton('x', 'Не возвращать', takeOff),
    makeElement(
      'div',
      { className: 'refund-stepper' },
      iconButton('minus', 'Меньше', changeBy(-1), row.refundQuantity <= quantityStep(row)),
      quantityButton,
      iconButton('plus', 'Больше', changeBy(1), row.refundQuantity >= row.quantity),
    ),
    makeElement('b', {}, ...tengeNodes(calcRefundItemSum(row))),
  );
}

function drawUnchosenRow(row: RefundRow, index: number): HTMLElement {
  const onclick = refundTouch(() => window.restoreRefundItem?.(index), 600);
  return makeElement(
    'button',
    { type: 'button', className: 'refund-row refund-choice', onclick },
    drawRowName(row),
    makeElement('b', {}, '+ Вернуть'),
  );
}

const drawFigure = (name: string, amount: (Node | string)[]) =>
  makeElement('div', { className: 'figure' }, makeElement('span', {}, name), makeElement('b', {}, ...amount));

/**
 * Works out all sums anew from the rows and the sale, so nothing has to be kept in step between
 * two calls. Without an opened sale the old figures stay.
 */
function updateRefundTotal(): void {
  const opened = saleInWindow();
  if (!opened) return;
  const { rows, sale } = opened;
  const sums = refundSums(rows, sale);
  const chosen = rows.filter((row) => row.selected);
  setText('refundCount', `${chosen.length} из ${rows.length}`);
  setAmount('refundTotal', sums.total);
  setText('refundSubmitSum', sums.total > 0 ? ` · ${formatTenge(sums.total)}` : '');
  // `idle` is only a class. The button is not disabled here, so it still receives touches when no
  // row is chosen.
  findById('refundSubmitBtn')?.classList.toggle('idle', chosen.length === 0);
  setShown('refundServiceFeeRow', sums.fee > 0);
  findById('refundServiceFeeRow')?.replaceChildren(
    drawFigure(sale.service_fee_name || 'Обслуживание', tengeNodes(sums.fee, '+')),
  );
  findById('refundMethodSplit')?.replaceChildren(
    ...refundWays(sale, sums).map(([name, amount]) => drawFigure(name, tengeNodes(amount))),
  );

  // The refund first lowers what is still owed, and only the rest is paid out. With a debt of
  // 10000, of which 7000 is paid, 3000 remains; a refund of 5000 then takes 3000 from the debt and
  // 2000 from the drawer. The lower limit of 0 keeps an overpaid debt from making `fromDebt`
  // negative, which would raise the cash above the refund's total. A sale without debt gives 0
  // from the debt and the full total in cash.
  const remaining = Math.max(0, amountOrZero(sale.debt_amount) - amountOrZero(sale.debt_paid));
  const fromDebt = Math.min(sums.total, remaining);
  setAmount('refundDebtTotal', sale.debt_amount);
  setAmount('refundDebtPaid', sale.debt_paid);
  setAmount('refundDebtRemaining', remaining);
  setAmount('refundFromDebt', fromDebt);
  setAmount('refundToCash', sums.total - fromDebt);
}
