/**
 * Card money that the cashier must move on the terminal by hand. Usually the till sends the sum to the
 * terminal, and the cashier may expect that here, too. So the till asks whether the money was moved.
 */
import { formatTenge } from '../../lib/amounts.ts';
import { createNotesStorage } from '../../lib/notes-storage.ts';
import { _terminalConfirm } from '../pos-core/index.ts';

/** The accounts with a terminal, noted for the offline page, because that has no list of terminals. */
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

/** The bank's name as the payment window shows it, after a space. Empty if the account has no name. */
export const quotedBankName = (accountId?: number | null) => {
  const name = bankAccounts.find(({ id }) => id === accountId)?.name;
  return name ? ` «${name}»` : '';
};

export const refundByHandText = (amount: number, accountId?: number | null) =>
  `На карту деньги сами не вернутся — верните ${formatTenge(amount)} на терминале${quotedBankName(accountId)}.`;

export const confirmRefundByHand = (question: string) =>
  _terminalConfirm(question, 'Возврат сделан на терминале');

/**
 * Asks whether the cashier has moved the sum on the terminal by hand. Returns true without a question if the
 * account has no terminal. `about` identifies what is paid: after a "yes" the till does not ask about the
 * same payment again, so that nobody takes the money twice.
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
