import type { Customer } from '../../records/people.ts';
import type { IpcResult } from '../../records/result.ts';
import { unansweredDebtChanges, unsentBalanceChanges } from '../balances.ts';
import { countListEntries, findInList, readList, replaceList, searchList } from '../lists.ts';
import { searchWordsOf, toSearchText } from '../search-words.ts';
import { inTransaction, type Store } from '../store.ts';
import { asTextOrNull, selectUsableRows, type UnusableField, unusableField } from '../unusable-rows.ts';

/**
 * `alignFailed` means that some debts are the till's own estimate. The server then has to send the whole list
 * again next time.
 */
export function syncCustomers(
  db: Store,
  sent: Customer[],
): IpcResult & UnusableField & { count: number; alignFailed?: true } {
  const { rows: customers, unusable } = selectUsableRows(sent);
  const unanswered = unansweredDebtChanges(db);
  inTransaction(db, () => {
    const unsent = unsentBalanceChanges(db, 'customer');
    const debtOf = ({ id, current_debt }: Customer) => {
      const debt = (Number(current_debt) || 0) + (unsent.get(id) ?? 0);
      const unansweredChange = unanswered.get(id);
      const localDebt = unansweredChange && getCustomerById(db, id)?.current_debt;
      // The server's list may already include the unanswered sales and repayments, so `debt` may count them
      // twice. `localDebt` counts each of them once, but it lacks what was sold and repaid at other tills. So
      // use `localDebt`, but only within the limits that the server's list allows.
      return localDebt === undefined
        ? debt
        : Math.min(Math.max(localDebt, debt - unansweredChange!.sold), debt + unansweredChange!.repaid);
    };
    const entries = customers.map((customer) => ({
      id: customer.id,
      words: toSearchText(`${customer.name} ${customer.phone ?? ''}`),
      record: {
        ...customer,
        phone: asTextOrNull(customer.phone),
        // Rounded, because a sum of decimal fractions can leave 0.0000000000001 ₸ of a paid debt. The
        // customer would then stay on the list of debtors.
        current_debt: Math.round(debtOf(customer) * 100) / 100,
        debt_limit: customer.debt_limit ?? null,
        debt_blocked: customer.debt_blocked ? 1 : 0,
      },
    }));
    replaceList(db, 'customer', entries);
  });
  return {
    success: true,
    count: customers.length,
    ...unusableField(unusable),
    ...(unanswered.size > 0 && { alignFailed: true }),
  };
}

/** `current_debt` includes sales on debt and repayments that the server does not have yet. */
export function searchCustomers(db: Store, query: string): Customer[] {
  return searchList(db, 'customer', searchWordsOf(query));
}

export function getCustomerById(db: Store, customerId: number): Customer | null {
  return findInList(db, 'customer', 'id', customerId);
}

export function getCustomers(db: Store): Customer[] {
  return readList(db, 'customer');
}

export function getCustomersCount(db: Store): number {
  return countListEntries(db, 'customer');
}

export function getCustomersWithDebt(db: Store): Customer[] {
  return getCustomers(db).filter((customer) => customer.current_debt > 0);
}
