/** The mixed tab: two fields that fill each other up until the cashier has typed both. */

import { tenge } from '../../lib/amounts.ts';
import { find, setShown, setText } from '../../lib/dom.ts';
import { hundredths } from '../../lib/money.ts';
import { markOwn } from '../../lib/own-number.ts';
import { getCartTotal } from '../pos-cart/index.ts';
import { drawFields, setTyped, showSum, typedAmount, typedText, warnOfShortage } from './amounts.ts';
import { type MixedSplit, splitPayment } from './mixed-split.ts';
import { enablePay } from './pay-button.ts';

type Side = 'mixedCash' | 'mixedCard';

/** What the window shows and what the sale records both come from here. */
export function getMixedSplit(): MixedSplit {
  const leftIsBank = selectedBankAccountIdLeft !== null;
  return splitPayment(getCartTotal(), typedAmount('mixedCash'), typedAmount('mixedCard'), leftIsBank);
}

export function startMixed(): void {
  emptyMixed();
  _mixedRefill();
  calculateMixedRemaining();
}

export function emptyMixed(): void {
  _mixedCashManual = false;
  _mixedCardManual = false;
  setTyped('mixedCash', '');
  setTyped('mixedCard', '');
  _mixedExact = null;
  _mixedNote = '';
}

/** Puts the rest of the total into the field that the cashier did not type. */
export function _mixedRefill(typed?: string): void {
  // A note that was too little may be enough once bonuses are spent.
  const wasShort = _mixedNote !== '' && !_mixedCashManual;
  const side = sideToFill(wasShort ? 'mixedCard' : typed);
  if (side) fillWithRest(side);
  _updateMixedAutoHint();
}

function sideToFill(typed?: string): Side | null {
  if (typed === 'mixedCash') return _mixedCardManual ? null : 'mixedCard';
  if (typed === 'mixedCard') {
    // A part that doesn't reach the total is worked out anew, a note until the card's next digits make it do.
    if (_mixedCashManual) _mixedNote = typedText('mixedCash');
    const isNote = _mixedNote !== '' && selectedBankAccountIdLeft === null;
    if (_mixedCashManual || isNote) {
      setTyped('mixedCash', _mixedNote);
      // While the card's part is typed anew, he has still given no more.
      _mixedCashManual = getMixedSplit().state !== 'short' || typedAmount('mixedCard') === 0;
    }
    return _mixedCashManual ? null : 'mixedCash';
  }
  if (_mixedCashManual === _mixedCardManual) return null;
  return _mixedCashManual ? 'mixedCard' : 'mixedCash';
}

/** An amount of nothing is an empty field. */
export function fillWithRest(side: Side): void {
  const other = side === 'mixedCash' ? 'mixedCard' : 'mixedCash';
  const rest = hundredths(getCartTotal() - typedAmount(other));
  setTyped(side, rest <= 0 ? '' : Number.isInteger(rest) ? String(rest) : rest.toFixed(2));
  markOwn(`${side}Input`, 'exact');
}

/** "БЕЗ СДАЧИ": a note that is too large shrinks to its share, else the card pays the rest. */
export function setExactMixed(): void {
  _mixedNote = '';
  const { state, overReason } = getMixedSplit();
  if (state === 'change' || (state === 'over' && overReason !== 'card')) {
    _mixedExact = 'mixedCash';
    _mixedCashManual = true;
  } else {
    _mixedExact = 'mixedCard';
    _mixedCardManual = true;
  }
  // Where the typed part stays as it was, it is complete, too.
  markOwn(`${currentPaymentInput}Input`);
  fillWithRest(_mixedExact);
  _updateMixedAutoHint();
  calculateMixedRemaining();
}

/** Says which amount the window put in by itself. */
export function _updateMixedAutoHint(): void {
  const text = hintText();
  if (text) setText('mixedAutoHint', text);
  setShown('mixedAutoHint', text !== null);
}

function hintText(): string | null {
  const filled = _mixedCashManual !== _mixedCardManual;
  if (!filled || typedAmount('mixedCash') <= 0 || typedAmount('mixedCard') <= 0) return null;
  if (_mixedCashManual) return 'Остаток на карту подставлен сам — чтобы поправить, нажмите на поле «Карта»';
  return selectedBankAccountIdLeft !== null
    ? 'Остаток в левое поле подставлен сам — чтобы поправить, нажмите на него'
    : 'Остаток наличными подставлен сам — дали купюру крупнее, введите её в «Наличные»';
}

/** Shows how the two amounts add up; only a sum that does can be paid. */
export function calculateMixedRemaining(): void {
  const split = getMixedSplit();
  drawFields();
  showSum('paymentReceived', split.cashIn + split.cardIn);
  showSum('paymentChange', split.change);
  const [kind, text] = outcome(split);
  const line = find('mixedRemaining');
  if (line) {
    line.className = `mixed-remaining ${kind}`;
    line.textContent = text;
  }
  warnOfShortage(split.state === 'short', split.cashIn + split.cardIn);
  enablePay(split.state === 'ok' || split.state === 'change', text);
}

function outcome({ state, overReason, remaining, over, change }: MixedSplit): [kind: string, text: string] {
  switch (state) {
    case 'short':
      return ['warning', `Осталось: ${tenge(remaining)}`];
    case 'change':
      return ['success', `Сдача с наличных: ${tenge(change)}`];
    case 'ok':
      return ['success', 'Сумма введена полностью'];
  }
  if (overReason === 'card') return ['error', `Карта больше суммы чека на ${tenge(over)} — уменьшите`];
  if (overReason === 'cardfull') {
    return ['error', 'Карта закрывает весь чек — уменьшите карту или уберите наличные'];
  }
  return ['error', `Превышено: ${tenge(over)}`];
}
