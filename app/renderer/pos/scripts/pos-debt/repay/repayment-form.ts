/** The form of one repayment: amount, payment method and bank account. It sends and stores nothing. */
import { findById, setShown, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { groupThousands } from '../../../lib/format.ts';
import { roundToHundredths } from '../../../lib/money.ts';
import {
  addBanknote,
  clearOverlongSum,
  continueOrRestartNumber,
  endNumberEntry,
  numberOriginOf,
  setNumberOrigin,
} from '../../../lib/number-origin.ts';
import { markActive } from '../../../lib/small-elements.ts';
import type { NumberField } from '../../../lib/window-rules.ts';
import type { Debtor } from '../customers.ts';
import { drawBankChoices, showAmount } from '../debt-elements.ts';

/**
 * The selected customer, the payment method, the bank account and the text of the amount field are
 * the form's whole state, and readRepaymentForm works out a Repayment from them on each call. Key
 * presses, banknotes and the full debt all write their text through setReceivedText, which then
 * redraws the sums from that result. A customer must be set by fillRepaymentForm first, because
 * without one the reading is null and the sums are drawn as zero.
 */
export interface Repayment {
  /** The customer's id. */
  id: number;
  name: string;
  /** The customer's debt before this repayment. */
  debt: number;
  received: number;
  /**
   * The part that pays off the debt, capped at the debt. With a debt of 700 and 1000 typed in
   * cash, received is 1000, amount is 700 and change is 300.
   */
  amount: number;
  change: number;
  payment_method: 'cash' | 'card';
  account_id: number | null;
}

let selectedDebtCustomer: Debtor | null = null;
let debtPaymentMethodSelected: Repayment['payment_method'] = 'cash';
let _debtBankAccountId: number | null = null;

const amountInput = () => findById<HTMLInputElement>('debtPaymentAmount')!;

export const repaymentNumberField: NumberField = {
  field: 'debtPaymentAmount',
  press: debtNumpadPress,
  erase: () => debtNumpadPress('back'),
  clear: () => debtNumpadPress('clear'),
  isPayment: true,
  // Captures the text together with its origin, because the origin decides whether the next digit
  // continues the number or starts a new one.
  remember() {
    const [text, origin] = [amountInput().value, numberOriginOf('debtPaymentAmount')];
    return () => {
      setReceivedText(text);
      setNumberOrigin('debtPaymentAmount', origin);
    };
  },
};

/** Shows the form for this customer. Null when the window shows the list instead. */
export function fillRepaymentForm(debtor: Debtor | null): void {
  selectedDebtCustomer = debtor;
  if (!debtor) return;
  // The customer's display may still show what another customer has to pay.
  window.cdClear?.();
  setText('debtPaymentName', debtor.name);
  setText('debtPaymentPhone', debtor.phone ?? '');
  showAmount('debtPaymentDebt', debtor.current_debt);
  setReceivedText('');
  selectDebtPaymentMethod('cash');
}

/** The repayment as the form shows it now. Null when no customer is chosen. */
export function readRepaymentForm(): Repayment | null {
  if (!selectedDebtCustomer) return null;
  const { id, name, current_debt } = selectedDebtCustomer;
  // An empty or unreadable field counts as zero.
  const typedAmount = roundToHundredths(Number.parseFloat(amountInput().value) || 0);
  const amount = Math.min(typedAmount, current_debt);
  // A card payment has no change.
  const received = debtPaymentMethodSelected === 'card' ? amount : typedAmount;
  return {
    id,
    name,
    debt: current_debt,
    received,
    amount,
    change: roundToHundredths(received - amount),
    payment_method: debtPaymentMethodSelected,
    account_id: _debtBankAccountId,
  };
}

/**
 * Compares received rather than amount: 1000 and 1500 in cash against a debt of 700 both repay
 * 700, but the change differs.
 */
export function isSameRepayment(one: Repayment, other: Repayment): boolean {
  return (['id', 'received', 'payment_method', 'account_id'] as const).every(
    (key) => one[key] === other[key],
  );
}

function setReceivedText(text: string): void {
  dropFocus();
  // The field must be written before the form is read below. It keeps the plain digits, since
  // parseFloat would stop at a space between groups.
  amountInput().value = text;
  setText('debtPaymentAmountDrawn', text.replace(/^\d+/, groupThousands));
  const { received = 0, amount = 0, change = 0 } = readRepaymentForm() ?? {};
  showAmount('debtPaymentToRepay', amount);
  showAmount('debtPaymentChange', change);
  setShown('debtPaymentChangeRow', change > 0);
  setShown('debtPaymentBreakdown', received > 0);
}

export function debtNumpadPress(pressed: string): void {
  // The server's page names these keys by their labels.
  const key = { C: 'clear', '⌫': 'back' }[pressed] ?? pressed;
  const text = continueOrRestartNumber('debtPaymentAmount', amountInput().value, key);
  if (key === 'clear') setReceivedText('');
  else if (key === 'back') setReceivedText(text.slice(0, -1));
  else setReceivedText(clearOverlongSum(text + key));
}

/**
 * Adds to received, not to the capped amount, so cash above the debt still counts towards the
 * change.
 */
export function debtAddAmount(add: number): void {
  setReceivedText(
    String(roundToHundredths(addBanknote('debtPaymentAmount', readRepaymentForm()?.received ?? 0, add))),
  );
}

export function setFullDebtAmount(): void {
  if (selectedDebtCustomer) setReceivedText(String(selectedDebtCustomer.current_debt));
  // Makes the next digit start a new amount: 5 after 700 gives 5, not 7005.
  setNumberOrigin('debtPaymentAmount');
}

export function selectDebtPaymentMethod(method: Repayment['payment_method']): void {
  dropFocus();
  debtPaymentMethodSelected = method;
  markActive('#debtPaymentForm .tab', (tab) => tab.dataset.method === method);
  selectDebtBankAccount(_debtBankAccountId);
  // The text is the same, but the sums depend on the method. With 1000 typed against a debt of
  // 700, switching to card removes the change of 300, and switching back restores it.
  setReceivedText(amountInput().value);
  endNumberEntry('debtPaymentAmount');
}

export function selectDebtBankAccount(id: number | null): void {
  const row = { id: 'debtBankRow', className: 'key', choose: selectDebtBankAccount };
  _debtBankAccountId = drawBankChoices(row, debtPaymentMethodSelected === 'card', id);
}
