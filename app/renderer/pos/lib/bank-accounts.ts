import type { BankAccount } from '../../../records/people.ts';

/** The bank accounts of this register, or all accounts if none is assigned to this register. */
export function getRelevantBankAccounts(): BankAccount[] {
  const register = currentShift?.register_id;
  const registerAccounts = register
    ? bankAccounts.filter((account) => account.cash_register_ids?.includes(register))
    : [];
  return registerAccounts.length > 0 ? registerAccounts : bankAccounts;
}
