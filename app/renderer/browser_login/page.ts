import { makeElement } from '../lib/elements.ts';
import { getInitials } from '../lib/initials.ts';
import type * as signIn from './index.ts';
import { cashiers } from './page-data.ts';

/** The page's own part: a card for each cashier. The rest is `pos-select-cashier`, which other pages use too. */
for (const { id, display_name, is_locked } of cashiers()) {
  const card = makeElement(
    'button',
    {
      type: 'button',
      className: 'cashier',
      disabled: is_locked,
      onclick: () => (window as unknown as typeof signIn).selectCashierById(id),
    },
    makeElement('span', { className: 'avatar' }, getInitials(display_name)),
    makeElement('span', { className: 'name' }, display_name),
    makeElement('span', { className: 'state' }, is_locked ? 'Недоступен' : ''),
  );
  document.getElementById('cards')?.append(card);
}
