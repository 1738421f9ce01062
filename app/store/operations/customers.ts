import type { Customer } from '../../records/people.ts';
import type { IpcResult } from '../../records/result.ts';
import { customersInDoubt, unsentEffects } from '../balances.ts';
import { countList, findInList, readList, replaceList, searchList } from '../lists.ts';
import { asText, sift, type Unusable, unusable } from '../odd-rows.ts';
import { change, type Store } from '../store.ts';
import { fold, wordsOf } from '../words.ts';

/** `alignFailed`: some debts are still this till's own, and the next list has to come whole. */
export function syncCustomers(
  db: Store,
  sent: Customer[],
): IpcResult & Unusable & { count: number; alignFailed?: true } {
  const { rows: customers, odd } = sift(sent);
  const inDoubt = customersInDoubt(db);
  change(db, () => {
    const unsent = unsentEffects(db, 'customer');
    // The till has counted it once.
    const ownDebt = ({ id }: Customer) =>
      inDoubt.has(id) ? getCustomerById(db, id)?.current_debt : undefined;
    const entries = customers.map((customer) => ({
      id: customer.id,
      words: fold(`${customer.name} ${customer.phone ?? ''}`),
      record: {
        ...customer,
        phone: asText(customer.phone),
        current_debt:
          ownDebt(customer) ?? (Number(customer.current_debt) || 0) + (unsent.get(customer.id) ?? 0),
        debt_limit: customer.debt_limit ?? null,
        debt_blocked: customer.debt_blocked ? 1 : 0,
      },
    }));
    replaceList(db, 'customer', entries);
  });
  return {
    success: true,
    count: customers.length,
    ...unusable(odd),
    ...(inDoubt.size > 0 && { alignFailed: true }),
  };
}

/** `current_debt` counts the debt sales and repayments that the server does not have yet. */
export function searchCustomers(db: Store, query: string): Customer[] {
  return searchList(db, 'customer', wordsOf(query));
}

export function getCustomerById(db: Store, customerId: number): Customer | null {
  return findInList(db, 'customer', 'id', customerId);
}

export function getCustomers(db: Store): Customer[] {
  return readList(db, 'customer');
}

export function getCustomersCount(db: Store): number {
  return countList(db, 'customer');
}

export function getCustomersWithDebt(db: Store): Customer[] {
  return getCustomers(db).filter((customer) => customer.current_debt > 0);
}
