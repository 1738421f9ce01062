import type { ServerAnswer } from '../../host.ts';
import type { Cashier } from '../../records/people.ts';
import { errorText, type SyncResult } from '../../records/result.ts';
import { reportUnusableRows } from '../unusable-rows.ts';
import { type ListsHost, pullList, type StoreAnswer } from './pull-list.ts';

/** Downloads the cashiers, customers and members, because the till must know them when it is offline. */
export function createPeopleSync(host: ListsHost) {
  const listFailure = (data: ServerAnswer, text: string): SyncResult => ({
    success: false,
    count: 0,
    error: data.error || text,
  });

  /**
   * Call this function before the request. If the server books a sale, a refund or a repayment during the
   * request, the list is not stored, because it may show the debts and bonuses from before.
   */
  function withOutdatedCheck(apply: StoreAnswer, currentEpoch: () => number, text: string): StoreAnswer {
    const epoch = currentEpoch();
    return async (data) => (epoch === currentEpoch() ? apply(data) : listFailure({}, text));
  }

  function syncCashiersFromServer(): Promise<SyncResult> {
    return pullList(host, '/api/cashier-app/cashiers-offline', applyCashiersData, { count: 0 });
  }

  /** Log only the counts, because the records contain PIN hashes. */
  async function applyCashiersData(data: ServerAnswer): Promise<SyncResult> {
    if (!data.success || !data.cashiers) return listFailure(data, 'Ошибка получения кассиров');
    const admins = data.admin_authorizers || [];
    const result = await host.database.syncCashiers([...data.cashiers, ...admins]);
    console.log('Кассиры:', data.cashiers.length, 'администраторы:', admins.length, result);
    forgetRemovedCashier(data.cashiers);
    return reportUnusableRows(host, 'cashiers', result);
  }

  /** Without the server, only the last online cashier may sign in. If this cashier has left, nobody could. */
  function forgetRemovedCashier(cashiers: Cashier[]): void {
    const config = host.config.load();
    const lastId = config.last_online_cashier_id;
    if (!lastId || cashiers.some((cashier) => String(cashier?.id) === String(lastId))) return;
    host.config.save({ ...config, last_online_cashier_id: null, last_online_cashier_name: '' });
  }

  function syncCustomersFromServer(): Promise<SyncResult> {
    const storeIfCurrent = withOutdatedCheck(
      applyCustomersData,
      host.sync.moneyEpoch,
      'Список клиентов устарел',
    );
    return pullList(host, '/api/cashier-app/customers', storeIfCurrent, { count: 0 });
  }

  async function applyCustomersData(data: ServerAnswer): Promise<SyncResult> {
    if (!data.success || !data.customers) return listFailure(data, 'Ошибка получения клиентов');
    return reportUnusableRows(host, 'customers', await host.database.syncCustomers(data.customers));
  }

  async function syncLoyaltyMembersFromServer(): Promise<SyncResult> {
    if (!host.config.load().server_url) {
      return { success: false, count: 0, error: 'Нет адреса сервера' };
    }
    const apply = withOutdatedCheck(
      applyLoyaltyData,
      host.sync.bonusEpoch,
      'Список участников лояльности устарел',
    );
    return pullList(host, '/api/cashier-app/loyalty-members', apply, { count: 0 });
  }

  /**
   * If the loyalty programme is off, the list of members becomes empty. If the server does not know this
   * request, the stored members stay.
   */
  async function applyLoyaltyData(data: ServerAnswer): Promise<SyncResult> {
    if (data.success !== true) return listFailure(data, 'Ошибка получения клиентов лояльности');
    const enabled = data.enabled !== false;
    const members = enabled && Array.isArray(data.members) ? data.members : [];
    try {
      // Store the members before the rules. The caller has just checked that the balances have not changed
      // since the request, but they could change while the rules are being stored.
      const result = await host.database.syncLoyaltyMembers(members);
      return { ...reportUnusableRows(host, 'members', result), enabled };
    } finally {
      await storeLoyaltyRules(data);
    }
  }

  async function storeLoyaltyRules({ settings }: ServerAnswer): Promise<void> {
    if (typeof settings !== 'object' || settings === null) return;
    try {
      await host.database.setLoyaltySettings(settings);
    } catch (error) {
      console.error('Правила лояльности не сохранены:', errorText(error));
    }
  }

  return {
    syncCashiersFromServer,
    applyCashiersData,
    syncCustomersFromServer,
    applyCustomersData,
    syncLoyaltyMembersFromServer,
    applyLoyaltyData,
  };
}
