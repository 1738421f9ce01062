import type { Customer } from '../../records/people.ts';
import type { IpcResult } from '../../records/result.ts';
import type { Store } from '../store.ts';

export function syncCustomers(_db: Store, _customers: Customer[]): IpcResult & { count: number } {
  throw new Error('not built');
}

/** `current_debt` counts the debt sales and repayments that the server does not have yet. */
export function searchCustomers(_db: Store, _query: string): Customer[] {
  throw new Error('not built');
}

export function getCustomerById(_db: Store, _customerId: number): Customer | null {
  throw new Error('not built');
}

export function getCustomers(_db: Store): Customer[] {
  throw new Error('not built');
}

export function getCustomersCount(_db: Store): number {
  throw new Error('not built');
}

export function getCustomersWithDebt(_db: Store): Customer[] {
  throw new Error('not built');
}
