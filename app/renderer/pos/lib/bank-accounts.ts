import type { BankAccount } from '../../../records/people.ts';

/** The accounts of this register; all of them when none is kept for it. */
export function getRelevantBankAccounts(): BankAccount[] {
  const register = currentShift?.register_id;
  const registerAccounts = register
    ? bankAccounts.filter((account) => account.cash_register_ids?.includes(register))
    : [];
  return registerAccounts.length > 0 ? registerAccounts : bankAccounts;
}
