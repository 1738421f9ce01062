/**
 * While the payment window is open, typed digits are the amount received, and no scan joins the receipt: the sum
 * that the window shows would be wrong.
 */
import { numberOriginOf, setNumberOrigin } from '../../lib/number-origin.ts';
import type { NumberField } from '../../lib/window-rules.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { amountInputs, setTypedText, typedText } from './amounts.ts';
import { _mixedRefill, calculateMixedRemaining } from './mixed.ts';
import {
  closePaymentModal,
  isPaymentLocked,
  paymentNumpadPress,
  selectPaymentInput,
  updatePaymentDisplay,
} from './window.ts';

const paymentNumberField: NumberField = {
  get field() {
    return `${currentPaymentInput}Input`;
  },
  press: paymentNumpadPress,
  erase: () => paymentNumpadPress('backspace'),
  clear: () => paymentNumpadPress('clear'),
  allowsPoint: true,
  isPayment: true,
  remember: rememberAmounts,
  notice:
    'Похоже, отсканирован штрихкод — сумма «Получено» вернулась к прежней. Чтобы добавить товар или карту клиента, закройте окно оплаты',
};

defineWindow('paymentModal', {
  close: closePaymentModal,
  isLocked: isPaymentLocked,
  enter() {
    if (!window._posTerminalBusy) window.completeSale?.();
  },
  tab() {
    const isCash = currentPaymentInput === 'mixedCash';
    if (paymentMethod === 'mixed' && !isProcessingSale)
      selectPaymentInput(isCash ? 'mixedCard' : 'mixedCash');
  },
  keys: ignoreKeyForNextCustomer,
  get number() {
    return isProcessingSale ? undefined : paymentNumberField;
  },
  // While the sale waits for its card or its answer, the cashier already scans for the next customer.
  get scan() {
    return (isProcessingSale && window.keepTypedScan) || 'ignored';
  },
  get serial() {
    return (isProcessingSale && window.keepEarlyScan) || 'ignored';
  },
});

/** His goods have no line yet that it could change. */
export function ignoreKeyForNextCustomer({ key }: KeyboardEvent): boolean {
  const isForNext = isProcessingSale && /^(F4|[+-])$/.test(key);
  if (isForNext) window.tellNotNoted?.(key);
  return isForNext;
}

/** A scan's first digits also mark the amount as typed by hand, and refill the other half of a mixed payment. */
function rememberAmounts(): () => void {
  const texts = amountInputs.map(
    (input) => [input, typedText(input), numberOriginOf(`${input}Input`)] as const,
  );
  const marks = { _mixedExact, _mixedNote, _mixedCashManual, _mixedCardManual };
  return () => {
    Object.assign(globalThis, marks);
    for (const [input, text, own] of texts) {
      setTypedText(input, text);
      setNumberOrigin(`${input}Input`, own);
    }
    if (paymentMethod === 'cash') updatePaymentDisplay();
    if (paymentMethod !== 'mixed') return;
    _mixedRefill();
    calculateMixedRemaining();
  };
}
