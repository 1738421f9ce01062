import type { ServerAnswer } from '../../host.ts';
import { errorText, type SyncResult } from '../../records/result.ts';
import { withOddRowsReported } from '../odd-rows.ts';
import { type ListsHost, pullList } from './pull.ts';

/** Cashiers, customers and loyalty members, whom the till must know when the server is away. */
export function createPeopleLists(host: ListsHost) {
  const refused = (data: ServerAnswer, text: string): SyncResult => ({
    success: false,
    count: 0,
    error: data.error || text,
  });

  function syncCashiersFromServer(): Promise<SyncResult> {
    return pullList(host, '/api/cashier-app/cashiers-offline', applyCashiersData, { count: 0 });
  }

  /** Only counts are ever logged: the records carry the PIN hashes. */
  async function applyCashiersData(data: ServerAnswer): Promise<SyncResult> {
    if (!data.success || !data.cashiers) return refused(data, 'Ошибка получения кассиров');
    const admins = data.admin_authorizers || [];
    const result = await host.database.syncCashiers([...data.cashiers, ...admins]);
    console.log('Кассиры:', data.cashiers.length, 'администраторы:', admins.length, result);
    return withOddRowsReported(host, 'cashiers', result);
  }

  /** A list that was under way while the server took a debt or a repayment would undo it here. */
  function syncCustomersFromServer(): Promise<SyncResult> {
    const epoch = host.sync.moneyEpoch();
    const apply = async (data: ServerAnswer) =>
      epoch === host.sync.moneyEpoch() ? applyCustomersData(data) : refused({}, 'Список клиентов устарел');
    return pullList(host, '/api/cashier-app/customers', apply, { count: 0 });
  }

  async function applyCustomersData(data: ServerAnswer): Promise<SyncResult> {
    if (!data.success || !data.customers) return refused(data, 'Ошибка получения клиентов');
    return withOddRowsReported(host, 'customers', await host.database.syncCustomers(data.customers));
  }

  async function syncLoyaltyMembersFromServer(): Promise<SyncResult> {
    if (!host.config.load().server_url) {
      return { success: false, count: 0, error: 'Нет адреса сервера' };
    }
    return pullList(host, '/api/cashier-app/loyalty-members', applyLoyaltyData, { count: 0 });
  }

  /** A programme that is off leaves no members; a server without the endpoint leaves the lists alone. */
  async function applyLoyaltyData(data: ServerAnswer): Promise<SyncResult> {
    if (data.success !== true) return refused(data, 'Ошибка получения клиентов лояльности');
    if (typeof data.settings === 'object' && data.settings !== null) {
      try {
        await host.database.setLoyaltySettings(data.settings);
      } catch (error) {
        console.error('Правила лояльности не сохранены:', errorText(error));
      }
    }
    const enabled = data.enabled !== false;
    const members = enabled && Array.isArray(data.members) ? data.members : [];
    return {
      ...withOddRowsReported(host, 'members', await host.database.syncLoyaltyMembers(members)),
      enabled,
    };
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
