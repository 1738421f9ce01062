/** The member on the sale screen: the button above the tools, and the panel above the total. */
import type { LoyaltyMember } from '../../../../records/people.ts';
import { make } from '../../../lib/elements.ts';
import { amountOf, tenge } from '../../lib/amounts.ts';
import { find, setShown } from '../../lib/dom.ts';
import { formatNumber } from '../../lib/format.ts';
import { icon } from '../../lib/parts.ts';
import { loyFmt } from './bonuses.ts';
import { activeMember, isLoyaltyEnabled, loyaltyEstimateAccrual, memberDiscount } from './receipt.ts';

export function _loyRenderButton(): void {
  const button = find('loyaltyBtn');
  if (!button) return;
  const member = activeMember();
  button.hidden = !isLoyaltyEnabled();
  button.classList.toggle('has-member', member !== null);
  button.title = member
    ? [member.name, member.phone].filter(Boolean).join(' · ')
    : 'Клиент программы лояльности: скидка и бонусы';
  const face = member
    ? [
        make('span', { className: 'loyalty-name' }, member.name ?? ''),
        ' ',
        make('b', {}, `${loyFmt(member.balance)} Б`),
      ]
    : ['Клиент'];
  find('loyaltyBtnText')?.replaceChildren(...face);
  setShown('loyaltyBtnClear', member !== null);
}

export function badgeOf({ name }: LoyaltyMember): HTMLElement {
  return make('span', { className: 'avatar' }, ([...(name ?? '').trim()][0] ?? '?').toUpperCase());
}

export function balanceOf({ balance }: LoyaltyMember): HTMLElement {
  return make('b', { className: amountOf(balance) < 0 ? 'negative' : '' }, loyFmt(balance));
}

export function estimateText(): string {
  const estimate = loyaltyEstimateAccrual();
  return estimate > 0 ? `+${loyFmt(estimate)}` : '0';
}

export function _loyRenderCartRow(): void {
  const panel = find('cartLoyaltyRow');
  const member = activeMember();
  if (!panel || (!member && panel.hidden)) return;
  panel.hidden = !member;
  panel.replaceChildren(...(member ? [head(member), figures(member)] : []));
}

function head(member: LoyaltyMember): HTMLElement {
  return make(
    'div',
    { className: 'loyalty-head' },
    badgeOf(member),
    make('div', {}, make('b', {}, member.name ?? ''), make('span', {}, member.phone ?? '')),
    make(
      'button',
      { type: 'button', title: 'Снять клиента', onclick: () => window.clearLoyaltyMember?.() },
      icon('x'),
    ),
  );
}

function figures(member: LoyaltyMember): HTMLElement {
  const figure = (value: HTMLElement, ...label: (Node | string)[]) =>
    make('div', {}, make('span', {}, ...label), value);
  const gain = (text: string) => make('b', { className: 'gain' }, text);
  const percent = amountOf(member.discount_percent);
  const discount = memberDiscount();
  const all = [
    figure(
      balanceOf(member),
      make('span', { className: 'in-tiles' }, 'Бонусов'),
      make('span', { className: 'in-rows' }, 'Бонусы'),
    ),
    percent > 0 && figure(gain(discount > 0 ? `−${tenge(discount)}` : '—'), `Скидка ${loyFmt(percent)}%`),
    loyaltyBonusSpend > 0 && figure(gain(`−${formatNumber(loyaltyBonusSpend)}`), 'Бонусами'),
    figure(gain(cart.length > 0 ? estimateText() : `${loyFmt(member.bonus_percent)}%`), 'Начислим'),
  ];
  return make('div', { className: 'loyalty-figures' }, ...all.filter((one) => one !== false));
}
