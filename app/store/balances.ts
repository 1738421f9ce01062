import {
  type DebtPayment,
  type OfflineSale,
  spentBonuses,
  type UnsyncedDebtPayment,
  type UnsyncedSale,
} from '../records/sale.ts';
import { addInList, membersInForce } from './lists.ts';
import { waiting } from './outbox.ts';
import { readable } from './record.ts';
import { all, getSetting, type Store } from './store.ts';

/**
 * The server learns of a sale or repayment made here only later. Until then the till itself counts them
 * into the customer's debt and the member's bonuses, or both could be spent twice.
 */
interface Effect {
  list: 'customer' | 'member';
  id: number;
  amount: number;
}

const FIELD = { customer: 'current_debt', member: 'balance' } as const;

function effectsOfSale(sale: OfflineSale): Effect[] {
  const effects: Effect[] = [];
  const debt = Number(sale.debt_amount) || 0;
  if (sale.customer_id && debt) effects.push({ list: 'customer', id: sale.customer_id, amount: debt });
  // What it earns counts only once the server has granted it: a refund may come first.
  const { member_id, bonus_spent } = spentBonuses(sale);
  if (member_id && bonus_spent) effects.push({ list: 'member', id: member_id, amount: -bonus_spent });
  return effects;
}

/** `times` −1 takes the sale's effects back. */
export function countSale(db: Store, sale: OfflineSale, times: 1 | -1 = 1): void {
  for (const { list, id, amount } of effectsOfSale(sale))
    addInList(db, list === 'member' ? membersInForce(db) : list, id, FIELD[list], amount * times);
}

/** Of a sale that the server has booked: its bonuses come with the server's answer. */
export function countDebt(db: Store, sale: Record<string, unknown>): void {
  const debt = Number(sale.debt_amount) || 0;
  if (sale.customer_id && debt) addInList(db, 'customer', Number(sale.customer_id), FIELD.customer, debt);
}

export function countRepayment(db: Store, payment: DebtPayment): void {
  addInList(db, 'customer', payment.customer_id, FIELD.customer, -payment.amount);
}

/** What the records not yet sent change in a list that has just come from the server: amounts by id. */
export function unsentEffects(db: Store, list: Effect['list']): Map<number, number> {
  const sums = new Map<number, number>();
  const add = (id: number, amount: number) => sums.set(id, (sums.get(id) ?? 0) + amount);
  for (const { record } of readable<OfflineSale>(all(db, 'SELECT record FROM sales WHERE synced = 0'))) {
    for (const effect of effectsOfSale(record)) {
      if (effect.list === list) add(effect.id, effect.amount);
    }
  }
  if (list === 'customer') {
    for (const payment of waiting<DebtPayment>(db, 'debt_payment')) add(payment.customer_id, -payment.amount);
  }
  return sums;
}

/**
 * Sales on debt and repayments that are not answered for, summed by customer. The server may have booked them all the
 * same, so nobody knows whether the debt in its list counts them.
 */
export function debtsInDoubt(db: Store): Map<number, { sold: number; repaid: number }> {
  const doubts = new Map<number, { sold: number; repaid: number }>();
  const add = (id: number | null | undefined, sold = 0, repaid = 0) => {
    if (!id || !(sold || repaid)) return;
    const before = doubts.get(id) ?? { sold: 0, repaid: 0 };
    doubts.set(id, { sold: before.sold + sold, repaid: before.repaid + repaid });
  };
  const sql = 'SELECT record FROM sales WHERE synced = 0';
  for (const { record } of readable<UnsyncedSale>(all(db, sql)))
    if (!record.refused) add(record.customer_id, Number(record.debt_amount) || 0);
  for (const payment of waiting<UnsyncedDebtPayment>(db, 'debt_payment'))
    if (!payment.refused) add(payment.customer_id, 0, payment.amount);
  const underWay = getSetting<{ sale?: { customer?: { id?: number }; total?: number } }>(
    db,
    'sale_under_way',
  );
  add(underWay?.sale?.customer?.id, underWay?.sale?.total);
  return doubts;
}
