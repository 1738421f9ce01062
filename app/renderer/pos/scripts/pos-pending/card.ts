/*
 * Builds the card of one parked receipt as a detached element, which the list drawing then puts
 * into its grid. The entry is only read, so a changed entry needs a new card. The two buttons do
 * no work themselves but pass the entry's id and origin to functions on window. The class
 * held-card must stay, because the list finds cards by it to remove them or to block them while
 * the cart has lines.
 */
import { makeElement } from '../../../lib/elements.ts';
import type { CartLine } from '../../globals.ts';
import { formatTenge } from '../../lib/amounts.ts';
import { formatWeight } from '../../lib/format.ts';
import { icon } from '../../lib/small-elements.ts';
import type { LikelySale, ParkedEntry } from './shelf/parked-store.ts';

/** The time comes first: customers remember when they left their goods, not the number of the receipt. */
export function drawParkedCard(entry: ParkedEntry): HTMLElement {
  const { id, is_offline, receipt_number, total_amount, probably_sold: sold, items = [] } = entry;
  // The sold note takes the place of one line. With 5 items a normal card shows 3 and hides 2, a
  // sold one shows 2 and hides 3.
  const shown = items.slice(0, sold ? 2 : 3);
  const hiddenCount = items.length - shown.length;
  const deleteButton = makeElement(
    'button',
    {
      type: 'button',
      className: 'held-bin',
      ariaLabel: 'Удалить отложку',
      // The id goes together with is_offline, because findEntry matches an entry on both.
      onclick: () => window.deletePendingReceipt?.(id, is_offline),
    },
    icon('trash-2'),
  );
  const card = makeElement(
    'div',
    { className: sold ? 'held-card sold' : 'held-card' },
    makeElement(
      'div',
      { className: 'held-head' },
      makeElement('b', {}, entry.created_at ?? ''),
      makeElement('span', { title: receipt_number }, receipt_number),
      deleteButton,
    ),
    makeElement(
      'div',
      { className: 'held-lines' },
      ...(sold ? [soldNote(sold)] : []),
      ...shown.map(drawCardLine),
    ),
    makeElement('div', { className: 'held-more' }, hiddenCount > 0 ? `... ещё ${hiddenCount} поз.` : ''),
    makeElement(
      'div',
      { className: 'held-total' },
      makeElement('b', { className: total_amount >= 1_000_000 ? 'long' : '' }, formatTenge(total_amount)),
      makeElement('span', {}, `${entry.items_count ?? items.length} поз.`),
    ),
    makeElement(
      'button',
      {
        type: 'button',
        className: 'btn held-restore',
        onclick: () => window.restorePendingReceipt?.(id, is_offline),
      },
      'Восстановить',
    ),
  );
  card.dataset.id = String(id);
  return card;
}

function soldNote({ receipt_number, time }: LikelySale): HTMLElement {
  // Without a time the ending is left out, and without a number nothing follows the №.
  const text = `Уже продана: чек №${receipt_number ?? ''}${time ? ` в ${time}` : ''}`;
  return makeElement('b', { className: 'held-sold' }, text);
}

function drawCardLine({ name, quantity, unit }: CartLine): HTMLElement {
  // An empty unit counts as a missing one, hence || and not ??.
  const amount = `${formatWeight(Number(quantity))} ${unit || 'шт.'}`;
  return makeElement(
    'div',
    { className: 'held-line' },
    makeElement('span', {}, name ?? ''),
    makeElement('span', {}, amount),
  );
}
