import type { BankAccount } from '../../records/people.ts';
import type { IpcResult } from '../../records/result.ts';
import type { Store } from '../store.ts';

export function syncBankAccounts(_db: Store, _accounts: BankAccount[]): IpcResult & { count: number } {
  throw new Error('not built');
}

export function getBankAccounts(_db: Store): BankAccount[] {
  throw new Error('not built');
}
