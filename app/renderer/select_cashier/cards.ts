import type { Cashier, LocalShift, SelectedCashier } from '../../records/people.ts';
import { make } from '../lib/elements.ts';
import { getInitials } from '../lib/initials.ts';

/** Who may sign in, and whose shift is open, at the moment when the list was loaded. */
export interface Situation {
  isOnline: boolean;
  localShift: LocalShift | null;
  /** When the local shift was opened, "HH:MM" or nothing. */
  localShiftTime: string;
  lastOnlineCashier: { cashier_id: number | null; cashier_name: string } | null;
}

export function onlineCard(cashier: Cashier): SelectedCashier {
  const register = cashier.register_id ?? cashier.allowed_registers?.[0]?.id ?? null;
  return { ...cashier, register_id: register } as SelectedCashier;
}

export function offlineCard(cashier: Cashier): SelectedCashier {
  return {
    id: cashier.id,
    name: cashier.display_name || cashier.name || cashier.username || '',
    has_pin: Boolean(cashier.has_pin || cashier.pin_hash),
    can_offline_auth: Boolean(cashier.pin_hash),
    register_id: cashier.register_id ?? null,
    has_open_shift: false,
    shift_opened_at: null,
  };
}

interface CardState {
  text: string;
  /** Lower stands first in the list. */
  order: 0 | 1 | 2 | 3;
  /** The card can't be chosen. */
  muted: boolean;
  ring: boolean;
}

function cardState(card: SelectedCashier, situation: Situation): CardState {
  const { isOnline, localShift, localShiftTime, lastOnlineCashier } = situation;
  const owner = localShift?.owner_cashier_id ?? null;
  // One register has one drawer and one shift: without the server only its owner can go on with it.
  const allowed = isOnline ? null : (owner ?? lastOnlineCashier?.cashier_id ?? null);
  const ring = Boolean(card.has_open_shift) || (owner !== null && card.id === owner);

  if (allowed !== null && card.id !== allowed) return { text: 'Недоступен', order: 3, muted: true, ring };
  if (!card.has_pin) return { text: 'Нет PIN', order: 2, muted: true, ring };
  if (card.can_offline_auth === false) return { text: 'Обновите PIN', order: 2, muted: true, ring };
  if (!ring) return { text: 'Смена закрыта', order: 1, muted: false, ring };
  const since = card.shift_opened_at || localShiftTime;
  return { text: since ? `Смена открыта\nс ${since}` : 'Смена открыта', order: 0, muted: false, ring };
}

/** The cards in the order in which the pager lays them out. */
export function buildCards(
  cashiers: SelectedCashier[],
  situation: Situation,
  choose: (card: SelectedCashier) => void,
): HTMLElement[] {
  return cashiers
    .map((card) => ({ card, name: card.name ?? '', state: cardState(card, situation) }))
    .sort((a, b) => a.state.order - b.state.order || a.name.localeCompare(b.name, 'ru'))
    .map(({ card, name, state }) =>
      make(
        'button',
        {
          type: 'button',
          className: state.ring ? 'cashier ring' : 'cashier',
          title: name,
          disabled: state.muted,
          onclick: () => choose(card),
        },
        make('span', { className: 'avatar' }, getInitials(name)),
        make('span', { className: 'name' }, name),
        make('span', { className: 'state' }, state.text),
      ),
    );
}
