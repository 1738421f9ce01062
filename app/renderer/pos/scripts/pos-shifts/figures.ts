import { makeElement } from '../../../lib/elements.ts';
import { amountOrZero, tengeNodes } from '../../lib/amounts.ts';
import { findById, setShown } from '../../lib/dom.ts';
import { formatNumber } from '../../lib/format.ts';

export type Amount = number | null | undefined;

/** The amount in whole tenge. An amount that the server has left out counts as 0. */
export function formatAmount(value: Amount): string {
  return formatNumber(amountOrZero(value));
}

export function setMoney(id: string, value: Amount, sign = ''): void {
  findById(id)?.replaceChildren(...tengeNodes(value, sign));
}

/** Shows the row only for an amount above 0. */
export function setMoneyRow(rowId: string, amountId: string, value: Amount, sign = ''): void {
  setShown(rowId, (value ?? 0) > 0);
  setMoney(amountId, value, sign);
}

/** The sales of one bank, below the cashless sales. For example: "Алатау Банк 3 … 12 400 ₸". */
export function bankRow(name: string, total: Amount, count?: number): HTMLElement {
  const badge = count === undefined ? [] : [' ', makeElement('span', { className: 'chip' }, String(count))];
  return makeElement(
    'div',
    { className: 'figure figure-part' },
    makeElement('span', {}, name, ...badge),
    makeElement('b', {}, ...tengeNodes(total)),
  );
}
