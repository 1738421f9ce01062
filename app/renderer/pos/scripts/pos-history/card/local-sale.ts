/** Converts a sale from the local database to the form in which the server sends sales. */
import { amountOrZero } from '../../../lib/amounts.ts';
import { roundToHundredths } from '../../../lib/money.ts';
import type { HistoryLine, HistoryLoyalty, HistorySale, LocalSaleRow } from '../records.ts';

/**
 * The result includes the service fee and the parts of a mixed payment, because a refund returns each part in
 * the way in which it was paid.
 */
export function localSale(row: LocalSaleRow): HistorySale {
  const total = amountOrZero(row.total);
  const cash = Math.min(
    total,
    Math.max(0, amountOrZero(row.cash_received) - amountOrZero(row.change_amount)),
  );
  return {
    receipt_number: row.receipt_number,
    created_at: row.created_at,
    total,
    payment_method: row.payment_method,
    received: row.cash_received,
    change_amount: row.change_amount,
    items: (row.items ?? []) as HistoryLine[],
    loyalty: _historyLoyaltyFromOffline(row),
    service_fee_amount: row.service_fee_amount,
    service_fee_percent: row.service_fee_percent,
    service_fee_name: row.service_fee_name,
    terminal_transaction_id: row.terminal_transaction_id,
    terminal_payment_method: row.terminal_payment_method,
    payment_terminal_id: row.payment_terminal_id,
    bank_account_id: row.bank_account_id,
    bank_account_id_left: row.bank_account_id_left,
    ...(row.payment_method === 'mixed' && {
      cash_amount: cash,
      card_amount: roundToHundredths(total - cash),
      bank_name: bankAccountName(row.bank_account_id),
      bank_name_left: bankAccountName(row.bank_account_id_left),
    }),
  };
}

/** A deleted account also gets a name. Without a name, its money would be refunded in cash. */
function bankAccountName(id?: number): string | null {
  return id ? (window.bankAccounts?.find((account) => account.id === id)?.name ?? `счёт ${id}`) : null;
}

function _historyLoyaltyFromOffline({ items = [] }: LocalSaleRow): HistoryLoyalty | null {
  const member = items.find((item) => item._loyalty)?._loyalty as HistoryLoyalty | undefined;
  if (!member) return null;
  const { name, card_code, bonus_spent, bonus_accrued, discount_percent } = member;
  const discount_amount = items.reduce((sum, item) => sum + amountOrZero(item.loyalty_discount), 0);
  return { name, card_code, bonus_spent, bonus_accrued, discount_percent, discount_amount, estimated: true };
}
