/** Shows the member on the sale screen: on the button above the tools, and in the panel above the total. */
import type { LoyaltyMember } from '../../../../records/people.ts';
import { makeElement } from '../../../lib/elements.ts';
import { amountOrZero, formatTenge } from '../../lib/amounts.ts';
import { findById, setShown } from '../../lib/dom.ts';
import { formatNumber } from '../../lib/format.ts';
import { icon } from '../../lib/small-elements.ts';
import { loyFmt } from './bonuses.ts';
import { activeMember, isLoyaltyEnabled, loyaltyEstimateAccrual, memberDiscount } from './receipt.ts';

/**
 * Draws the button from activeMember(), not from loyaltyMember. With the programme switched off,
 * it is therefore hidden and drawn as if there were no member, even if one is still set.
 */
export function _loyRenderButton(): void {
  const button = findById('loyaltyBtn');
  if (!button) return;
  const member = activeMember();
  setShown('loyaltyBtn', isLoyaltyEnabled());
  button.classList.toggle('has-member', member !== null);
  button.title = member
    ? [member.name, member.phone].filter(Boolean).join(' · ')
    : 'Клиент программы лояльности: скидка и бонусы';
  const face = member
    ? [
        makeElement('span', { className: 'loyalty-name' }, member.name ?? ''),
        ' ',
        makeElement('b', {}, `${loyFmt(member.balance)} Б`),
      ]
    : ['Клиент'];
  // Replaces the whole content, so repeated calls do not pile up names and balances.
  findById('loyaltyBtnText')?.replaceChildren(...face);
  setShown('loyaltyBtnClear', member !== null);
}

/**
 * Spreading the trimmed name splits it by code points, so a first character made of two UTF-16
 * units is not cut in half. A missing or blank name gives "?".
 */
export function avatarOf({ name }: LoyaltyMember): HTMLElement {
  return makeElement('span', { className: 'avatar' }, ([...(name ?? '').trim()][0] ?? '?').toUpperCase());
}

/**
 * A balance can drop below zero, for example when withoutUnsentSpends subtracts more than the
 * server still shows. The class marks that case.
 */
export function balanceElement({ balance }: LoyaltyMember): HTMLElement {
  return makeElement('b', { className: amountOrZero(balance) < 0 ? 'negative' : '' }, loyFmt(balance));
}

/**
 * Shared by the panel and the payment window, so both show the same text. An estimate of zero or
 * less becomes "0" without a plus sign.
 */
export function estimatedBonusText(): string {
  const estimate = loyaltyEstimateAccrual();
  return estimate > 0 ? `+${loyFmt(estimate)}` : '0';
}

/**
 * Draws the panel anew on each call.
 */
export function _loyRenderCartRow(): void {
  const panel = findById('cartLoyaltyRow');
  const member = activeMember();
  // Without a member, a hidden panel needs no work. A panel that is still visible goes on, so that
  // it is hidden and emptied below.
  if (!panel || (!member && panel.hidden)) return;
  setShown('cartLoyaltyRow', member !== null);
  panel.replaceChildren(...(member ? [memberHead(member), memberFigures(member)] : []));
}

/**
 * The remove button looks up clearLoyaltyMember on window at the moment of the click. member.ts
 * already imports this file, so importing it here would make the two depend on each other.
 */
function memberHead(member: LoyaltyMember): HTMLElement {
  return makeElement(
    'div',
    { className: 'loyalty-head' },
    avatarOf(member),
    makeElement(
      'div',
      {},
      makeElement('b', {}, member.name ?? ''),
      makeElement('span', {}, member.phone ?? ''),
    ),
    makeElement(
      'button',
      { type: 'button', title: 'Снять клиента', onclick: () => window.clearLoyaltyMember?.() },
      icon('x'),
    ),
  );
}

/**
 * Builds two to four figures. The discount needs a percent above zero, and the spent bonuses need
 * a chosen amount.
 */
function memberFigures(member: LoyaltyMember): HTMLElement {
  const figure = (value: HTMLElement, ...label: (Node | string)[]) =>
    makeElement('div', {}, makeElement('span', {}, ...label), value);
  const gainElement = (text: string) => makeElement('b', { className: 'gain' }, text);
  const percent = amountOrZero(member.discount_percent);
  const discount = memberDiscount();
  // A member with a percent can still have no discount, as on an empty cart or when every line has
  // a promo percent; then a dash is shown. An empty cart also gives nothing to estimate from, so
  // the last figure shows the member's bonus percent instead.
  const all = [
    figure(
      balanceElement(member),
      makeElement('span', { className: 'in-tiles' }, 'Бонусов'),
      makeElement('span', { className: 'in-rows' }, 'Бонусы'),
    ),
    percent > 0 &&
      figure(gainElement(discount > 0 ? `−${formatTenge(discount)}` : '—'), `Скидка ${loyFmt(percent)}%`),
    loyaltyBonusSpend > 0 && figure(gainElement(`−${formatNumber(loyaltyBonusSpend)}`), 'Бонусами'),
    figure(
      gainElement(cart.length > 0 ? estimatedBonusText() : `${loyFmt(member.bonus_percent)}%`),
      'Начислим',
    ),
  ];
  // The conditions above leave false in place of a figure, and it must not reach makeElement as a
  // child.
  return makeElement('div', { className: 'loyalty-figures' }, ...all.filter((element) => element !== false));
}
