/**
 * Keys and scans in the payment window. Typed digits are the received amount. A scan does not add goods to
 * the receipt, because the sum that the window shows would then be wrong.
 */
import { numberOriginOf, setNumberOrigin } from '../../lib/number-origin.ts';
import type { NumberField } from '../../lib/window-rules.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { amountInputs, setTypedText, typedText } from './amounts.ts';
import { _mixedRefill, calculateMixedRemaining } from './mixed.ts';
import {
  closePaymentModal,
  paymentNumpadPress,
  refuseDuringSale,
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
  stays: refuseDuringSale,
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
  // While the sale waits for the card or the server, the cashier already scans for the next customer.
  get scan() {
    return (isProcessingSale && window.keepTypedScan) || 'ignored';
  },
  get serial() {
    return (isProcessingSale && window.keepEarlyScan) || 'ignored';
  },
});

/**
 * During a sale, the cashier presses F4, "+" or "-" to change the next customer's goods. These goods have no
 * lines yet, so the till only says that it has ignored the key.
 */
export function ignoreKeyForNextCustomer({ key }: KeyboardEvent): boolean {
  const isForNext = isProcessingSale && /^(F4|[+-])$/.test(key);
  if (isForNext) window.tellNotNoted?.(key);
  return isForNext;
}

/**
 * The first digits of a scan look like a typed amount, and also change the other half of a mixed payment.
 * When the till recognises the scan, it calls the returned function, which restores all amounts.
 */
function rememberAmounts(): () => void {
  const texts = amountInputs.map(
    (input) => [input, typedText(input), numberOriginOf(`${input}Input`)] as const,
  );
  const marks = { _mixedExact, _mixedNote, _mixedCashManual, _mixedCardManual };
  return () => {
    Object.assign(globalThis, marks);
    for (const [input, text, origin] of texts) {
      setTypedText(input, text);
      setNumberOrigin(`${input}Input`, origin);
    }
    if (paymentMethod === 'cash') updatePaymentDisplay();
    if (paymentMethod !== 'mixed') return;
    _mixedRefill();
    calculateMixedRemaining();
  };
}
