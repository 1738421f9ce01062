/** The mixed tab. Until both amounts are typed, the till fills the other field with the rest of the total. */

import { formatTenge } from '../../lib/amounts.ts';
import { findById, setShown, setText } from '../../lib/dom.ts';
import { roundToHundredths } from '../../lib/money.ts';
import { setNumberOrigin } from '../../lib/number-origin.ts';
import { getCartTotal } from '../pos-cart/index.ts';
import {
  drawAmountFields,
  setTypedText,
  showSum,
  typedAmount,
  typedText,
  updateShortageWarning,
} from './amounts.ts';
import { type MixedSplit, splitPayment } from './mixed-split.ts';
import { setPayButtonEnabled } from './pay-button.ts';

type MixedInput = 'mixedCash' | 'mixedCard';

/** Both the window and the recorded sale use this result. */
export function getMixedSplit(): MixedSplit {
  const leftIsBank = selectedBankAccountIdLeft !== null;
  return splitPayment(getCartTotal(), typedAmount('mixedCash'), typedAmount('mixedCard'), leftIsBank);
}

export function resetMixedTab(): void {
  clearMixedAmounts();
  _mixedRefill();
  calculateMixedRemaining();
}

export function clearMixedAmounts(): void {
  _mixedCashManual = false;
  _mixedCardManual = false;
  setTypedText('mixedCash', '');
  setTypedText('mixedCard', '');
  _mixedExact = null;
  _mixedNote = '';
}

/** Puts the rest of the total into the field in which the cashier has typed nothing. */
export function _mixedRefill(typed?: string): void {
  // The typed cash was too little, but bonuses may have lowered the total since. So check again whether the
  // cash is enough, as after each digit of the card amount.
  const wasShort = _mixedNote !== '' && !_mixedCashManual;
  const side = chooseInputToFill(wasShort ? 'mixedCard' : typed);
  if (side) fillWithRemainder(side);
  _updateMixedAutoHint();
}

function chooseInputToFill(typed?: string): MixedInput | null {
  if (typed === 'mixedCash') return _mixedCardManual ? null : 'mixedCard';
  if (typed === 'mixedCard') {
    // The cashier has typed the cash and now types the card amount. If both together are less than the total,
    // the till replaces the cash by the rest. It keeps the typed cash in `_mixedNote`, and tries it again
    // after each further digit of the card amount.
    if (_mixedCashManual) _mixedNote = typedText('mixedCash');
    const isNote = _mixedNote !== '' && selectedBankAccountIdLeft === null;
    if (_mixedCashManual || isNote) {
      setTypedText('mixedCash', _mixedNote);
      // If the card amount is empty, the cashier is about to type it again. Until then the typed cash counts.
      _mixedCashManual = getMixedSplit().state !== 'short' || typedAmount('mixedCard') === 0;
    }
    return _mixedCashManual ? null : 'mixedCash';
  }
  if (_mixedCashManual === _mixedCardManual) return null;
  return _mixedCashManual ? 'mixedCard' : 'mixedCash';
}

/** If nothing is left to pay, the field is empty. */
export function fillWithRemainder(side: MixedInput): void {
  const other = side === 'mixedCash' ? 'mixedCard' : 'mixedCash';
  const rest = roundToHundredths(getCartTotal() - typedAmount(other));
  setTypedText(side, rest <= 0 ? '' : Number.isInteger(rest) ? String(rest) : rest.toFixed(2));
  setNumberOrigin(`${side}Input`, 'exact');
}

/**
 * "БЕЗ СДАЧИ": if both amounts together are more than the total, the left one is lowered to the rest.
 * Otherwise, or if the card amount alone is more than the total, the card pays the rest.
 */
export function setExactMixedAmount(): void {
  _mixedNote = '';
  const { state, overReason } = getMixedSplit();
  if (state === 'change' || (state === 'over' && overReason !== 'card')) {
    _mixedExact = 'mixedCash';
    _mixedCashManual = true;
  } else {
    _mixedExact = 'mixedCard';
    _mixedCardManual = true;
  }
  // The amount in the chosen field is complete now, even if it has not changed. The next digit begins a new
  // amount.
  setNumberOrigin(`${currentPaymentInput}Input`);
  fillWithRemainder(_mixedExact);
  _updateMixedAutoHint();
  calculateMixedRemaining();
}

/** Tells the cashier which amount the till has filled in. */
export function _updateMixedAutoHint(): void {
  const text = autoFillHint();
  if (text) setText('mixedAutoHint', text);
  setShown('mixedAutoHint', text !== null);
}

function autoFillHint(): string | null {
  const isFilled = _mixedCashManual !== _mixedCardManual;
  if (!isFilled || typedAmount('mixedCash') <= 0 || typedAmount('mixedCard') <= 0) return null;
  if (_mixedCashManual) return 'Остаток на карту подставлен сам — чтобы поправить, нажмите на поле «Карта»';
  return selectedBankAccountIdLeft !== null
    ? 'Остаток в левое поле подставлен сам — чтобы поправить, нажмите на него'
    : 'Остаток наличными подставлен сам — дали купюру крупнее, введите её в «Наличные»';
}

/** Shows whether the two amounts fit the total. Only then can the receipt be paid. */
export function calculateMixedRemaining(): void {
  const split = getMixedSplit();
  drawAmountFields();
  showSum('paymentReceived', split.cashIn + split.cardIn);
  showSum('paymentChange', split.change);
  const [kind, text] = describeSplit(split);
  const line = findById('mixedRemaining');
  if (line) {
    line.className = `mixed-remaining ${kind}`;
    line.textContent = text;
  }
  updateShortageWarning(split.state === 'short', split.cashIn + split.cardIn);
  setPayButtonEnabled(split.state === 'ok' || split.state === 'change', text);
}

function describeSplit({
  state,
  overReason,
  remaining,
  over,
  change,
}: MixedSplit): [kind: string, text: string] {
  switch (state) {
    case 'short':
      return ['warning', `Осталось: ${formatTenge(remaining)}`];
    case 'change':
      return ['success', `Сдача с наличных: ${formatTenge(change)}`];
    case 'ok':
      return ['success', 'Сумма введена полностью'];
  }
  if (overReason === 'card') return ['error', `Карта больше суммы чека на ${formatTenge(over)} — уменьшите`];
  if (overReason === 'cardfull') {
    return ['error', 'Карта закрывает весь чек — уменьшите карту или уберите наличные'];
  }
  return ['error', `Превышено: ${formatTenge(over)}`];
}
