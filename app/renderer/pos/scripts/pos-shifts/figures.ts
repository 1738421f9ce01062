import { make } from '../../../lib/elements.ts';
import { amountOf, tengeNodes } from '../../lib/amounts.ts';
import { find, setShown } from '../../lib/dom.ts';
import { formatNumber } from '../../lib/format.ts';

export type Amount = number | null | undefined;

/** Whole tenge; what the server left out counts as 0. */
export function amount(value: Amount): string {
  return formatNumber(amountOf(value));
}

export function setMoney(id: string, value: Amount, sign = ''): void {
  find(id)?.replaceChildren(...tengeNodes(value, sign));
}

/** A row that is there only for an amount above zero. */
export function setRow(rowId: string, amountId: string, value: Amount, sign = ''): void {
  setShown(rowId, (value ?? 0) > 0);
  setMoney(amountId, value, sign);
}

/** `Алатау Банк (3) … 12 400 ₸` under the cashless sales. */
export function bankRow(name: string, total: Amount, count?: number): HTMLElement {
  const badge = count === undefined ? [] : [' ', make('span', { className: 'chip' }, String(count))];
  return make(
    'div',
    { className: 'figure figure-part' },
    make('span', {}, name, ...badge),
    make('b', {}, ...tengeNodes(total)),
  );
}
