/**
 * A browser's sale that got no answer may be recorded. Paid again with other bonuses, discount or debtor it keeps
 * its operation id, and the shop would answer with the first sale: the customer would pay one sum and be booked another.
 */
import { tenge } from '../../lib/amounts.ts';
import { askServer } from '../../lib/server.ts';
import { showToast } from '../pos-core/index.ts';
import { givenUpLines, givenUpSale } from './kept.ts';
import { getCartHash } from './names.ts';
import type { Sale } from './records.ts';

const HISTORY_TIMEOUT_MS = 5000;
const NOTICE_MS = 10_000;

/** A terminal's charge belongs to them: the first sale would not carry a later one, nor give up its own. */
function terms({ total, items, banks, card_amount, customer }: Omit<Sale, 'sold'>): string {
  const terminal = window.getTerminalForAccount?.(banks.bank_account_id ?? null);
  const charge = terminal?.has_token ? `${terminal.id}:${card_amount}` : '';
  return `${total} ${items.map((item) => item.bonus_discount ?? 0)} ${charge} ${customer?.id}`;
}

/** The attempt before, if that was for the same goods on other terms. */
export function attemptInDoubt(sale: Sale): Sale | null {
  const earlier = givenUpSale();
  if (earlier?.operation_id !== sale.operation_id) return null;
  return terms(earlier) === terms(sale) ? null : { ...earlier, sold: sale.sold };
}

/** Says what the cashier must know. Null while the shop can't tell. */
export async function isRecorded(sale: Sale): Promise<boolean | null> {
  const { ok, answer } = await askServer<{ sales: { operation_id?: string }[] }>(
    `/api/pos/history?page=1&page_size=20&_t=${Date.now()}`,
    { timeoutMs: HISTORY_TIMEOUT_MS },
  );
  if (!ok || !answer.sales) {
    showToast('Ошибка сервера', 'error');
    return null;
  }
  if (!answer.sales.some((row) => row.operation_id === sale.operation_id)) return false;
  showToast(`Этот чек уже записан на ${tenge(sale.total)} ${advice(sale)}`, 'warning', NOTICE_MS);
  return true;
}

function advice({ customer, charge }: Sale): string {
  if (customer) return `в долг: ${customer.name} — деньги за него не берите`;
  if (charge) return `— ${tenge(charge.amount)} покупатель уже заплатил на терминале`;
  return '— рассчитайте покупателя по этой сумме';
}

/** Asked before a receipt is put aside: it would come back under a new operation id, and be booked again. Says why. */
export function refusedForUnansweredSale(): boolean {
  const lines = givenUpLines();
  if (!lines || getCartHash(lines) !== getCartHash(cart)) return false;
  const text =
    'Этот чек остался без ответа сервера, отложить его нельзя — повторите оплату, дважды он не запишется';
  showToast(text, 'warning', NOTICE_MS);
  return true;
}
