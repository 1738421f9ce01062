/** "Списать бонусы": nothing changes until the amount is confirmed. */
import { find, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { formatNumber } from '../../lib/format.ts';
import { continued, markOwn } from '../../lib/own-number.ts';
import { showWindow } from '../../lib/windows.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { digitsOf } from './codes.ts';
import { loyaltySetBonusSpend } from './payment.ts';
import { activeMember, loyaltyMaxSpend } from './receipt.ts';

defineWindow('loyaltySpendModal', {
  close: closeLoyaltySpendModal,
  escape: 'alone',
  enter: applyLoyaltySpend,
  scan: 'ignored',
  serial: 'ignored',
  number: {
    field: 'loySpendInput',
    press: loySpendNumpad,
    erase: () => loySpendNumpad('back'),
    clear: () => loySpendNumpad('clear'),
  },
});

const field = () => find<HTMLInputElement>('loySpendInput');
const typed = () => digitsOf(field()?.value ?? '');

function show(digits: string): void {
  const input = field();
  if (input) input.value = digits && formatNumber(Math.min(Number(digits), loyaltyMaxSpend()));
}

export function openLoyaltySpendModal(): void {
  if (!activeMember()) return;
  show(loyaltyBonusSpend > 0 ? String(loyaltyBonusSpend) : '');
  markOwn('loySpendInput');
  setText('loySpendMax', formatNumber(loyaltyMaxSpend()));
  dropFocus();
  showWindow('loyaltySpendModal');
}

export function loySpendNumpad(key: string): void {
  const before = continued('loySpendInput', typed(), key);
  const digits = key === 'clear' ? '' : key === 'back' ? before.slice(0, -1) : before + key;
  show(digits);
  if (Number(digits) > loyaltyMaxSpend()) markOwn('loySpendInput', 'most');
}

export function applyLoyaltySpend(): void {
  closeLoyaltySpendModal();
  loyaltySetBonusSpend(typed());
}

export function closeLoyaltySpendModal(): void {
  dropFocus();
  showWindow('loyaltySpendModal', false);
}
