/*
 * Keeps the shop's bank accounts as one list. A sync replaces it whole, so an account that is not
 * sent again disappears, and an empty array clears the list.
 */
import type { BankAccount } from '../../records/people.ts';
import type { IpcResult } from '../../records/result.ts';
import { readList, replaceList } from '../lists.ts';
import type { Store } from '../store.ts';

export function syncBankAccounts(db: Store, accounts: BankAccount[]): IpcResult & { count: number } {
  replaceList(
    db,
    'bank_account',
    accounts.map((record) => ({ id: record.id, record })),
  );
  return { success: true, count: accounts.length };
}

export function getBankAccounts(db: Store): BankAccount[] {
  return readList(db, 'bank_account');
}
