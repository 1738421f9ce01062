import type { Cashier, LocalShift, SelectedCashier } from '../../records/people.ts';
import { makeElement } from '../lib/elements.ts';
import { getInitials } from '../lib/initials.ts';

/** What decides who may sign in. It was read when the list of cashiers was loaded. */
export interface SignInState {
  isOnline: boolean;
  localShift: LocalShift | null;
  /** When the local shift was opened: "HH:MM", or empty. */
  localShiftTime: string;
  lastOnlineCashier: { cashier_id: number | null; cashier_name: string } | null;
}

export function toOnlineCard(cashier: Cashier): SelectedCashier {
  const register = cashier.register_id ?? cashier.allowed_registers?.[0]?.id ?? null;
  return { ...cashier, register_id: register } as SelectedCashier;
}

export function toOfflineCard(cashier: Cashier): SelectedCashier {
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
  /** Cards with a lower number come first. */
  order: 0 | 1 | 2 | 3;
  isDisabled: boolean;
  hasOpenShift: boolean;
}

function cardState(card: SelectedCashier, signInState: SignInState): CardState {
  const { isOnline, localShift, localShiftTime, lastOnlineCashier } = signInState;
  const shiftOwnerId = localShift?.owner_cashier_id ?? null;
  // A register has one cash drawer and one shift. So without the server only one cashier may sign in: the
  // owner of the local shift, otherwise the last cashier who was signed in online.
  const onlyAllowedId = isOnline ? null : (shiftOwnerId ?? lastOnlineCashier?.cashier_id ?? null);
  const hasOpenShift = Boolean(card.has_open_shift) || (shiftOwnerId !== null && card.id === shiftOwnerId);

  if (onlyAllowedId !== null && card.id !== onlyAllowedId)
    return { text: 'Недоступен', order: 3, isDisabled: true, hasOpenShift };
  if (!card.has_pin) return { text: 'Нет PIN', order: 2, isDisabled: true, hasOpenShift };
  if (card.can_offline_auth === false)
    return { text: 'Обновите PIN', order: 2, isDisabled: true, hasOpenShift };
  if (!hasOpenShift) return { text: 'Смена закрыта', order: 1, isDisabled: false, hasOpenShift };
  const since = card.shift_opened_at || localShiftTime;
  return {
    text: since ? `Смена открыта\nс ${since}` : 'Смена открыта',
    order: 0,
    isDisabled: false,
    hasOpenShift,
  };
}

/** Returns the cards in the order in which the pager shows them. */
export function buildCards(
  cashiers: SelectedCashier[],
  signInState: SignInState,
  choose: (card: SelectedCashier) => void,
): HTMLElement[] {
  return cashiers
    .map((card) => ({ card, name: card.name ?? '', state: cardState(card, signInState) }))
    .sort((a, b) => a.state.order - b.state.order || a.name.localeCompare(b.name, 'ru'))
    .map(({ card, name, state }) =>
      makeElement(
        'button',
        {
          type: 'button',
          className: state.hasOpenShift ? 'cashier ring' : 'cashier',
          title: name,
          disabled: state.isDisabled,
          onclick: () => choose(card),
        },
        makeElement('span', { className: 'avatar' }, getInitials(name)),
        makeElement('span', { className: 'name' }, name),
        makeElement('span', { className: 'state' }, state.text),
      ),
    );
}
