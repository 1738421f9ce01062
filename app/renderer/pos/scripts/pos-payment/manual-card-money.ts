/**
 * Card money that the till itself moves on no terminal. A sale teaches the cashier that the sum goes there by itself, so
 * wherever it doesn't, she is asked before the money is booked.
 */
import { formatTenge } from '../../lib/amounts.ts';
import { createNotesStorage } from '../../lib/notes-storage.ts';
import { _terminalConfirm } from '../pos-core/index.ts';

/** The offline page knows no terminals. */
const notedAccounts = createNotesStorage('accountsWithTerminal', () => {});
const confirmedPayments = new Set<string>();

export function noteTerminalAccounts(ids: number[]): void {
  notedAccounts.change(() => ids.map((id) => ({ id })));
}

export function accountHasTerminal(accountId?: number | null): boolean {
  if (!accountId || !splitBankAccountsEnabled) return false;
  if (window.getTerminalForAccount) return window.getTerminalForAccount(accountId) !== null;
  return notedAccounts.read().some(({ id }) => id === accountId);
}

/** As in the payment window; empty where that names none. */
export const quotedBankName = (accountId?: number | null) => {
  const name = bankAccounts.find(({ id }) => id === accountId)?.name;
  return name ? ` «${name}»` : '';
};

export const refundByHandText = (amount: number, accountId?: number | null) =>
  `На карту деньги сами не вернутся — верните ${formatTenge(amount)} на терминале${quotedBankName(accountId)}.`;

export const confirmRefundByHand = (question: string) =>
  _terminalConfirm(question, 'Возврат сделан на терминале');

/**
 * Whether she has moved the sum on the terminal herself; true at once where the account has none. `about` names what is
 * paid: who repeats it after a failure must not take the money again.
 */
export async function confirmDoneByHand(
  kind: 'payment' | 'refund',
  amount: number,
  accountId?: number | null,
  about?: string,
): Promise<boolean> {
  const key = [kind, amount, accountId, about].join('|');
  if (amount <= 0 || !accountHasTerminal(accountId) || (about && confirmedPayments.has(key))) return true;
  const isDone = await (kind === 'payment'
    ? _terminalConfirm(
        `На терминал${quotedBankName(accountId)} сумма сама не уйдёт — наберите на нём ${formatTenge(amount)}. Клиент оплатил картой?`,
        'Да, оплатил',
      )
    : confirmRefundByHand(refundByHandText(amount, accountId)));
  if (isDone && about) confirmedPayments.add(key);
  return isDone;
}
