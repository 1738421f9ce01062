import type { BankAccount } from '../../../records/people.ts';

/** The accounts of this register; all of them when none is kept for it. */
export function getRelevantBankAccounts(): BankAccount[] {
  const register = currentShift?.register_id;
  const own = register ? bankAccounts.filter((account) => account.cash_register_ids?.includes(register)) : [];
  return own.length > 0 ? own : bankAccounts;
}
