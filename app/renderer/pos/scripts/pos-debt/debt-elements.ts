/** Small elements that the debt windows share. */
import { makeElement } from '../../../lib/elements.ts';
import { findById, setShown, withTengeSign } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { formatNumber } from '../../lib/format.ts';
import type { Person } from './customers.ts';

/** A longer name is shown in smaller letters, because it doesn't fit beside the amounts. */
const LONG_NAME = 26;

export function showAmount(id: string, amount: number): void {
  findById(id)?.replaceChildren(...withTengeSign(formatNumber(amount), ''));
  findById(id)?.classList.toggle('long', amount >= 100_000);
}

export function nameElement({ name }: Person): HTMLElement {
  return makeElement(
    'b',
    { className: `customer-name${name?.length > LONG_NAME ? ' long' : ''}` },
    name ?? '',
  );
}

/** Shows the phone number, because two customers may have the same name. */
export function phoneElements({ phone }: Person): HTMLElement[] {
  return phone ? [makeElement('span', { className: 'muted' }, phone)] : [];
}

export function choiceButton(
  label: string,
  className: string,
  isChosen: boolean,
  choose: () => void,
): HTMLElement {
  const onclick = () => {
    dropFocus();
    choose();
  };
  return makeElement(
    'button',
    { type: 'button', className: isChosen ? `${className} active` : className, onclick },
    label,
  );
}

/** Shows the accounts if a card payment can go to several. Returns the chosen one's id, otherwise null. */
export function drawBankChoices(
  row: { id: string; className: string; choose(id: number): void },
  isCardPayment: boolean,
  wanted: number | null,
): number | null {
  const accounts = isCardPayment && splitBankAccountsEnabled && bankAccounts.length > 1 ? bankAccounts : [];
  const chosen = (accounts.find(({ id }) => id === wanted) ?? accounts[0])?.id ?? null;
  findById(row.id)?.replaceChildren(
    ...accounts.map(({ id, name }) => choiceButton(name, row.className, id === chosen, () => row.choose(id))),
  );
  setShown(row.id, chosen !== null);
  return chosen;
}
