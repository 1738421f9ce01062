/** What one debtor hands over: the amount, the method and the bank. It records nothing itself. */
import { find, setShown, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { groupThousands } from '../../../lib/format.ts';
import { hundredths } from '../../../lib/money.ts';
import { continued, markLeft, markOwn, ownOf, sumInReach, withNote } from '../../../lib/own-number.ts';
import { markActive } from '../../../lib/parts.ts';
import type { NumberField } from '../../../lib/window-rules.ts';
import type { Debtor } from '../customers.ts';
import { drawBanks, showMoney } from '../parts.ts';

export interface Repayment {
  /** The customer's. */
  id: number;
  name: string;
  /** What the customer owes before it. */
  debt: number;
  /**
   * For cash this may exceed `amount`, and the difference is `change`. For a card it equals
   * `amount`.
   */
  received: number;
  amount: number;
  change: number;
  payment_method: 'cash' | 'card';
  account_id: number | null;
}

let selectedDebtCustomer: Debtor | null = null;
let debtPaymentMethodSelected: Repayment['payment_method'] = 'cash';
/**
 * Stays null while the method is cash or the shop has no choice of accounts, because `drawBanks`
 * then answers null.
 */
let _debtBankAccountId: number | null = null;

const field = () => find<HTMLInputElement>('debtPaymentAmount')!;

export const amountField: NumberField = {
  field: 'debtPaymentAmount',
  press: debtNumpadPress,
  erase: () => debtNumpadPress('back'),
  clear: () => debtNumpadPress('clear'),
  pays: true,
  // Keeps the text together with its mark, so that the returned function can bring both back after
  // other input.
  remember() {
    const [text, own] = [field().value, ownOf('debtPaymentAmount')];
    return () => {
      setReceived(text);
      markOwn('debtPaymentAmount', own);
    };
  },
};

/** The debtor whom the form shows; null on the list. */
export function fillForm(debtor: Debtor | null): void {
  // Must be set before the sums are drawn: `setReceived` works them out through `readForm`, which
  // reads this debtor.
  selectedDebtCustomer = debtor;
  if (!debtor) return;
  // It may show what somebody else has to pay.
  window.cdClear?.();
  setText('debtPaymentName', debtor.name);
  setText('debtPaymentPhone', debtor.phone ?? '');
  showMoney('debtPaymentDebt', debtor.current_debt);
  setReceived('');
  // Going through cash also drops the bank account that was chosen for the previous debtor.
  selectDebtPaymentMethod('cash');
}

/** The form as it stands; null without a debtor. */
export function readForm(): Repayment | null {
  if (!selectedDebtCustomer) return null;
  const { id, name, current_debt } = selectedDebtCustomer;
  // An empty field parses to NaN and counts as 0.
  const typed = hundredths(Number.parseFloat(field().value) || 0);
  // No more than the debt is repaid. With a debt of 1500 and 2000 typed, cash gives amount 1500,
  // received 2000 and change 500; a card gives 1500, 1500 and 0.
  const amount = Math.min(typed, current_debt);
  // A card gives no change.
  const received = debtPaymentMethodSelected === 'card' ? amount : typed;
  return {
    id,
    name,
    debt: current_debt,
    received,
    amount,
    change: hundredths(received - amount),
    payment_method: debtPaymentMethodSelected,
    account_id: _debtBankAccountId,
  };
}

/**
 * `debt` and `amount` are left out, since a debt that was reloaded meanwhile would make the same
 * input look different.
 */
export function isSame(one: Repayment, other: Repayment): boolean {
  return (['id', 'received', 'payment_method', 'account_id'] as const).every(
    (key) => one[key] === other[key],
  );
}

function setReceived(text: string): void {
  dropFocus();
  field().value = text;
  // Only the leading digits are grouped, so a fraction stays as typed.
  setText('debtPaymentAmountDrawn', text.replace(/^\d+/, groupThousands));
  const { received = 0, amount = 0, change = 0 } = readForm() ?? {};
  showMoney('debtPaymentToRepay', amount);
  showMoney('debtPaymentChange', change);
  setShown('debtPaymentChangeRow', change > 0);
  setShown('debtPaymentBreakdown', received > 0);
}

export function debtNumpadPress(key: string): void {
  const text = continued('debtPaymentAmount', field().value, key);
  if (key === 'clear') setReceived('');
  else if (key === 'back') setReceived(text.slice(0, -1));
  else setReceived(sumInReach(text + key));
}

export function debtAddAmount(add: number): void {
  // Adds to what was received, not to what was typed: by card, 2000 typed against a debt of 1500
  // grows from 1500.
  setReceived(String(hundredths(withNote('debtPaymentAmount', readForm()?.received ?? 0, add))));
}

export function setFullDebtAmount(): void {
  if (selectedDebtCustomer) setReceived(String(selectedDebtCustomer.current_debt));
  markOwn('debtPaymentAmount');
}

export function selectDebtPaymentMethod(method: Repayment['payment_method']): void {
  dropFocus();
  debtPaymentMethodSelected = method;
  markActive('#debtPaymentForm .tab', (tab) => tab.dataset.method === method);
  selectDebtBankAccount(_debtBankAccountId);
  // The text is unchanged, but the change depends on the method and must be drawn again.
  setReceived(field().value);
  markLeft('debtPaymentAmount');
}

export function selectDebtBankAccount(id: number | null): void {
  const row = { id: 'debtBankRow', className: 'key', choose: selectDebtBankAccount };
  // An id that is not on offer gives way to the first account, so after cash a return to card
  // starts from that one.
  _debtBankAccountId = drawBanks(row, debtPaymentMethodSelected === 'card', id);
}
