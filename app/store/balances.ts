import {
  type DebtPayment,
  type OfflineSale,
  spentBonuses,
  type UnsyncedDebtPayment,
  type UnsyncedSale,
} from '../records/sale.ts';
import { rowsWithReadableRecords } from './json-records.ts';
import { addToListField, currentMemberList } from './lists.ts';
import { unsentRecords } from './outbox.ts';
import { getSetting, type Store, selectAll } from './store.ts';

/**
 * A sale or repayment that is stored on the till reaches the server later. Until then the till itself counts
 * it in the customer's debt and the member's bonuses. Otherwise the customer could use the same credit or the
 * same bonuses twice.
 */
interface BalanceChange {
  list: 'customer' | 'member';
  id: number;
  amount: number;
}

const BALANCE_FIELD = { customer: 'current_debt', member: 'balance' } as const;

function balanceChangesOfSale(sale: OfflineSale): BalanceChange[] {
  const changes: BalanceChange[] = [];
  const debt = Number(sale.debt_amount) || 0;
  if (sale.customer_id && debt) changes.push({ list: 'customer', id: sale.customer_id, amount: debt });
  // Bonuses that the sale earns are not added here. They count only after the server has granted them,
  // because a refund may come first.
  const { member_id, bonus_spent } = spentBonuses(sale);
  if (member_id && bonus_spent) changes.push({ list: 'member', id: member_id, amount: -bonus_spent });
  return changes;
}

/** `sign` −1 undoes the changes of this sale. */
export function addSaleToBalances(db: Store, sale: OfflineSale, sign: 1 | -1 = 1): void {
  for (const { list, id, amount } of balanceChangesOfSale(sale))
    addToListField(
      db,
      list === 'member' ? currentMemberList(db) : list,
      id,
      BALANCE_FIELD[list],
      amount * sign,
    );
}

/**
 * Adds the debt of a sale that the server has booked. The member's balance is not changed here, because the
 * server's answer contains the new balance.
 */
export function addSaleToDebt(db: Store, sale: Record<string, unknown>): void {
  const debt = Number(sale.debt_amount) || 0;
  if (sale.customer_id && debt)
    addToListField(db, 'customer', Number(sale.customer_id), BALANCE_FIELD.customer, debt);
}

export function subtractRepaymentFromDebt(db: Store, payment: DebtPayment): void {
  addToListField(db, 'customer', payment.customer_id, BALANCE_FIELD.customer, -payment.amount);
}

/**
 * How much the unsent records change the debts or bonuses in a list from the server, by the id of the
 * customer or member.
 */
export function unsentBalanceChanges(db: Store, list: BalanceChange['list']): Map<number, number> {
  const sums = new Map<number, number>();
  const addAmount = (id: number, amount: number) => sums.set(id, (sums.get(id) ?? 0) + amount);
  for (const { record } of rowsWithReadableRecords<OfflineSale>(
    selectAll(db, 'SELECT record FROM sales WHERE synced = 0'),
  )) {
    for (const change of balanceChangesOfSale(record)) {
      if (change.list === list) addAmount(change.id, change.amount);
    }
  }
  if (list === 'customer') {
    for (const payment of unsentRecords<DebtPayment>(db, 'debt_payment'))
      addAmount(payment.customer_id, -payment.amount);
  }
  return sums;
}

/**
 * Sales on debt and repayments that the server may have booked without the till knowing it, summed by
 * customer. So the till does not know whether the debts in the server's list include them.
 */
export function unansweredDebtChanges(db: Store): Map<number, { sold: number; repaid: number }> {
  const sums = new Map<number, { sold: number; repaid: number }>();
  const addToSums = (id: number | null | undefined, sold = 0, repaid = 0) => {
    if (!id || !(sold || repaid)) return;
    const earlier = sums.get(id) ?? { sold: 0, repaid: 0 };
    sums.set(id, { sold: earlier.sold + sold, repaid: earlier.repaid + repaid });
  };
  const sql = 'SELECT record FROM sales WHERE synced = 0';
  for (const { record } of rowsWithReadableRecords<UnsyncedSale>(selectAll(db, sql)))
    if (!record.refused) addToSums(record.customer_id, Number(record.debt_amount) || 0);
  for (const payment of unsentRecords<UnsyncedDebtPayment>(db, 'debt_payment'))
    if (!payment.refused) addToSums(payment.customer_id, 0, payment.amount);
  const saleUnderWay = getSetting<{ sale?: { customer?: { id?: number }; total?: number } }>(
    db,
    'sale_under_way',
  );
  addToSums(saleUnderWay?.sale?.customer?.id, saleUnderWay?.sale?.total);
  return sums;
}
