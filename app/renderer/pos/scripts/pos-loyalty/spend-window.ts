/** The window "Списать бонусы". The receipt changes only when the cashier confirms the number. */
import { findById, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { formatNumber } from '../../lib/format.ts';
import { continueOrRestartNumber, setNumberOrigin } from '../../lib/number-origin.ts';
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

const spendField = () => findById<HTMLInputElement>('loySpendInput');
const typedDigits = () => digitsOf(spendField()?.value ?? '');

function showSpend(digits: string): void {
  const input = spendField();
  if (input) input.value = digits && formatNumber(Math.min(Number(digits), loyaltyMaxSpend()));
}

export function openLoyaltySpendModal(): void {
  if (!activeMember()) return;
  showSpend(loyaltyBonusSpend > 0 ? String(loyaltyBonusSpend) : '');
  setNumberOrigin('loySpendInput');
  setText('loySpendMax', formatNumber(loyaltyMaxSpend()));
  dropFocus();
  showWindow('loyaltySpendModal');
}

export function loySpendNumpad(key: string): void {
  const before = continueOrRestartNumber('loySpendInput', typedDigits(), key);
  const digits = key === 'clear' ? '' : key === 'back' ? before.slice(0, -1) : before + key;
  showSpend(digits);
  if (Number(digits) > loyaltyMaxSpend()) setNumberOrigin('loySpendInput', 'most');
}

export function applyLoyaltySpend(): void {
  closeLoyaltySpendModal();
  loyaltySetBonusSpend(typedDigits());
}

export function closeLoyaltySpendModal(): void {
  dropFocus();
  showWindow('loyaltySpendModal', false);
}
