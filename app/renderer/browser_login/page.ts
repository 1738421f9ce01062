import { makeElement } from '../lib/elements.ts';
import { getInitials } from '../lib/initials.ts';
import type * as signIn from './index.ts';
import { cashiers } from './page-data.ts';

/**
 * Draws a card for each cashier. The rest of the sign-in is in the script `pos-select-cashier`, which is
 * built from `index.ts`. Shop servers also load that script into pages of their own.
 */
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
