/*
 * Builds the button that shows one loyalty member in the list of found members. The tile is drawn
 * once from the member's record and from the member selected at that moment. A click passes the
 * whole record on to loyaltySelectMember.
 */
import type { LoyaltyMember } from '../../../../../records/people.ts';
import { makeElement } from '../../../../lib/elements.ts';
import { amountOrZero } from '../../../lib/amounts.ts';
import { isSecondTouch } from '../../pos-keys/index.ts';
import { isBlockedMember, loyFmt } from '../bonuses.ts';
import { loyaltySelectMember } from '../member.ts';
import { avatarOf, balanceElement } from '../screen.ts';

export function memberTile(member: LoyaltyMember): HTMLElement {
  const { name, phone, card_code, discount_percent: discount, bonus_percent: bonus } = member;
  // Terms that don't apply become falsy here and are filtered out before joining, so no stray
  // spaces remain. Card 1234567890 with discount 5 and bonus 0 gives "карта …67890 −5%".
  const terms = [
    card_code && `карта …${String(card_code).slice(-5)}`,
    amountOrZero(discount) > 0 && `−${loyFmt(discount)}%`,
    amountOrZero(bonus) > 0 && `+${loyFmt(bonus)}% бонусами`,
  ];
  const tags = makeElement(
    'span',
    { className: 'loy-tags' },
    makeElement('span', {}, terms.filter(Boolean).join(' ')),
  );
  if (isBlockedMember(member)) tags.append(makeElement('b', { className: 'negative' }, 'заблокирован'));
  const isLong = amountOrZero(member.balance) >= 100_000;
  // The list appears under the finger that has touched "Клиент". A double touch must not choose a member.
  const onclick = (click: MouseEvent) => isSecondTouch(click) || loyaltySelectMember(member);
  const tile = makeElement(
    'button',
    { type: 'button', className: 'loy-tile', onclick },
    avatarOf(member),
    makeElement('b', { className: 'loy-name' }, name ?? ''),
    makeElement('span', { className: 'loy-phone' }, phone ?? ''),
    makeElement('span', { className: `loy-balance${isLong ? ' long' : ''}` }, balanceElement(member)),
    tags,
    makeElement('span', { className: 'loy-unit' }, 'бонусов'),
  );
  tile.classList.toggle('blocked', isBlockedMember(member));
  // With nobody selected the right side is undefined, so a member with an id isn't marked.
  tile.classList.toggle('current', member.id === loyaltyMember?.id);
  return tile;
}
