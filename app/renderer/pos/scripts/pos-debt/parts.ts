/** Small pieces that the windows of the debts share. */
import { make } from '../../../lib/elements.ts';
import { find, setShown, withTenge } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { formatNumber } from '../../lib/format.ts';
import type { Person } from './customers.ts';

/** More letters than this don't fit beside the amounts in the usual size. */
const LONG_NAME = 26;

export function showMoney(id: string, amount: number): void {
  find(id)?.replaceChildren(...withTenge(formatNumber(amount), ''));
  find(id)?.classList.toggle('long', amount >= 100_000);
}

export function nameOf({ name }: Person): HTMLElement {
  return make('b', { className: `customer-name${name?.length > LONG_NAME ? ' long' : ''}` }, name ?? '');
}

/** Two customers may share a name. */
export function phoneOf({ phone }: Person): HTMLElement[] {
  return phone ? [make('span', { className: 'muted' }, phone)] : [];
}

export function choice(label: string, className: string, isChosen: boolean, choose: () => void): HTMLElement {
  const onclick = () => {
    dropFocus();
    choose();
  };
  return make(
    'button',
    { type: 'button', className: isChosen ? `${className} active` : className, onclick },
    label,
  );
}

/** Offers the shop's accounts where card money has a choice, and answers the chosen one. */
export function drawBanks(
  row: { id: string; className: string; choose(id: number): void },
  byCard: boolean,
  wanted: number | null,
): number | null {
  const accounts = byCard && splitBankAccountsEnabled && bankAccounts.length > 1 ? bankAccounts : [];
  const chosen = (accounts.find(({ id }) => id === wanted) ?? accounts[0])?.id ?? null;
  find(row.id)?.replaceChildren(
    ...accounts.map(({ id, name }) => choice(name, row.className, id === chosen, () => row.choose(id))),
  );
  setShown(row.id, chosen !== null);
  return chosen;
}
