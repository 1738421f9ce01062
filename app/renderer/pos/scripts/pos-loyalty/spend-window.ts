/** The window "Списать бонусы". The receipt changes only when the cashier confirms the number. */
import { findById, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { formatNumber } from '../../lib/format.ts';
import { continueOrRestartNumber, setNumberOrigin } from '../../lib/number-origin.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { digitsOf } from './codes.ts';
import { loyaltySetBonusSpend } from './payment.ts';
import { activeMember, loyaltyMaxSpend } from './receipt.ts';

// Erasing and clearing go through the same function as the digits, so the limit and the grouping
// of digits are applied in one place.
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

/**
 * No digits leave the field empty instead of showing 0. Any other number is cut to the current
 * limit: with a limit of 300, typing 4 after 50 gives 504, and the field shows 300.
 */
function fillSpendField(digits: string): void {
  const input = spendField();
  if (input) input.value = digits && formatNumber(Math.min(Number(digits), loyaltyMaxSpend()));
}

/**
 * Starts from the bonuses already chosen for the receipt, or from an empty field if there are
 * none.
 */
export function openLoyaltySpendModal(): void {
  if (!activeMember()) return;
  fillSpendField(loyaltyBonusSpend > 0 ? String(loyaltyBonusSpend) : '');
  setNumberOrigin('loySpendInput');
  setText('loySpendMax', formatNumber(loyaltyMaxSpend()));
  dropFocus();
  setWindowOpen('loyaltySpendModal');
}

export function loySpendNumpad(key: string): void {
  const before = continueOrRestartNumber('loySpendInput', typedDigits(), key);
  // The field holds a formatted number, so the key is applied to its bare digits and the result is
  // formatted again.
  const digits = key === 'clear' ? '' : key === 'back' ? before.slice(0, -1) : before + key;
  fillSpendField(digits);
  // The field now holds the limit and not what was typed, so its origin is noted for the next key
  // press.
  if (Number(digits) > loyaltyMaxSpend()) setNumberOrigin('loySpendInput', 'most');
}

/**
 * The number is read after closing, so closing must leave the field's text alone.
 */
export function applyLoyaltySpend(): void {
  closeLoyaltySpendModal();
  loyaltySetBonusSpend(typedDigits());
}

/**
 * Also the way out without confirming: it does not touch the bonuses on the receipt.
 */
export function closeLoyaltySpendModal(): void {
  dropFocus();
  setWindowOpen('loyaltySpendModal', false);
}
