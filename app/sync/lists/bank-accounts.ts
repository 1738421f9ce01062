import type { ServerAnswer } from '../../host.ts';
import type { SyncResult } from '../../records/result.ts';
import { ensureStored } from '../ensure-stored.ts';
import { type ListsHost, pullList } from './pull-list.ts';

/** Downloads the shop's bank accounts. The money of card payments can be split between them. */
export function createBankAccountsSync(host: ListsHost) {
  function syncBankAccountsFromServer(): Promise<SyncResult> {
    return pullList(host, '/api/cashier-app/bank-accounts', storeBankAccounts, { count: 0 });
  }

  async function storeBankAccounts(data: ServerAnswer): Promise<SyncResult> {
    // Without this field, for example in an error page, the answer says nothing about the shop's setting.
    if (data.split_enabled === undefined) {
      return { success: false, count: 0, error: data.error || 'Ошибка получения банковских счетов' };
    }
    const split = Boolean(data.split_enabled && data.accounts);
    const result = split
      ? await ensureStored(host.database.syncBankAccounts(data.accounts))
      : { success: true, count: 0 };
    // Load the settings only now, because a page may have saved them during the request.
    const config = host.config.load();
    if (config.split_bank_accounts !== split) host.config.save({ ...config, split_bank_accounts: split });
    return { ...result };
  }

  return { syncBankAccountsFromServer };
}
