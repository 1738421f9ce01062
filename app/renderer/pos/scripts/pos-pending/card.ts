import { make } from '../../../lib/elements.ts';
import type { CartLine } from '../../globals.ts';
import { tenge } from '../../lib/amounts.ts';
import { formatWeight } from '../../lib/format.ts';
import { icon } from '../../lib/parts.ts';
import type { Entry, SoldAs } from './shelf/shelf.ts';

/** People remember when they left their goods, not the number: the time stands first. */
export function drawCard(entry: Entry): HTMLElement {
  const { id, is_offline, receipt_number, total_amount, probably_sold: sold, items = [] } = entry;
  const shown = items.slice(0, sold ? 2 : 3);
  const more = items.length - shown.length;
  const bin = make(
    'button',
    {
      type: 'button',
      className: 'held-bin',
      ariaLabel: 'Удалить отложку',
      onclick: () => window.deletePendingReceipt?.(id, is_offline),
    },
    icon('trash-2'),
  );
  const card = make(
    'div',
    { className: sold ? 'held-card sold' : 'held-card' },
    make(
      'div',
      { className: 'held-head' },
      make('b', {}, entry.created_at ?? ''),
      make('span', { title: receipt_number }, receipt_number),
      bin,
    ),
    make('div', { className: 'held-lines' }, ...(sold ? [soldNote(sold)] : []), ...shown.map(drawLine)),
    make('div', { className: 'held-more' }, more > 0 ? `... ещё ${more} поз.` : ''),
    make(
      'div',
      { className: 'held-total' },
      make('b', { className: total_amount >= 1_000_000 ? 'long' : '' }, tenge(total_amount)),
      make('span', {}, `${entry.items_count ?? items.length} поз.`),
    ),
    make(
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

function soldNote({ receipt_number, time }: SoldAs): HTMLElement {
  const text = `Уже продана: чек №${receipt_number ?? ''}${time ? ` в ${time}` : ''}`;
  return make('b', { className: 'held-sold' }, text);
}

function drawLine({ name, quantity, unit }: CartLine): HTMLElement {
  const amount = `${formatWeight(Number(quantity))} ${unit || 'шт.'}`;
  return make('div', { className: 'held-line' }, make('span', {}, name ?? ''), make('span', {}, amount));
}
