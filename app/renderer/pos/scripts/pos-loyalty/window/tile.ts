/*
 * Draws one member of the loyalty program as a button. Name, phone and balance come straight from
 * the record, while the card ending, discount and bonus are put together into one line of tags.
 * Clicking selects the member unless the click counts as a second touch.
 */
import type { LoyaltyMember } from '../../../../../records/people.ts';
import { make } from '../../../../lib/elements.ts';
import { amountOf } from '../../../lib/amounts.ts';
import { isSecondTouch } from '../../pos-keys/index.ts';
import { isBlocked, loyFmt } from '../bonuses.ts';
import { loyaltySelectMember } from '../member.ts';
import { badgeOf, balanceOf } from '../screen.ts';

export function drawTile(member: LoyaltyMember): HTMLElement {
  const { name, phone, card_code, discount_percent: discount, bonus_percent: bonus } = member;
  // Zero percentages leave no text: without a card, discount 0 and bonus 3 give just "+3%
  // бонусами".
  const terms = [
    card_code && `карта …${String(card_code).slice(-5)}`,
    amountOf(discount) > 0 && `−${loyFmt(discount)}%`,
    amountOf(bonus) > 0 && `+${loyFmt(bonus)}% бонусами`,
  ];
  const tags = make('span', { className: 'loy-tags' }, make('span', {}, terms.filter(Boolean).join(' ')));
  if (isBlocked(member)) tags.append(make('b', { className: 'negative' }, 'заблокирован'));
  // The limit itself counts as long: 99 999 keeps the normal style, 100 000 gets the extra class.
  const isLong = amountOf(member.balance) >= 100_000;
  // The list comes up under the finger that touched "Клиент".
  const onclick = (click: MouseEvent) => isSecondTouch(click) || loyaltySelectMember(member);
  const tile = make(
    'button',
    { type: 'button', className: 'loy-tile', onclick },
    badgeOf(member),
    make('b', { className: 'loy-name' }, name ?? ''),
    make('span', { className: 'loy-phone' }, phone ?? ''),
    make('span', { className: `loy-balance${isLong ? ' long' : ''}` }, balanceOf(member)),
    tags,
    make('span', { className: 'loy-unit' }, 'бонусов'),
  );
  tile.classList.toggle('blocked', isBlocked(member));
  tile.classList.toggle('current', member.id === loyaltyMember?.id);
  return tile;
}
