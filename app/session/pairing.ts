import type { RequestHandlers } from '../bridge/contract.ts';
import type { Host } from '../host.ts';
import { errorText, type IpcResult } from '../records/result.ts';
import { isSuccess } from '../server/answer.ts';
import { askServer, askToConnect } from '../server/ask-server.ts';
import { abortShopWork } from '../sync/shop-work.ts';
import { currentDatabaseName, databaseFor } from './shop-databases.ts';
import { updateSignedInCashier } from './signed-in-cashier.ts';

type PairingHost = Pick<Host, 'state' | 'config' | 'http' | 'database' | 'uploads'>;

/**
 * Settings to clear when the till changes to another shop, because no answer of the new server replaces them.
 */
const CLEARED_SHOP_SETTINGS = {
  cash_register_id: null,
  cash_register_name: '',
  last_online_cashier_id: null,
  last_online_cashier_name: '',
};

/** Handles the requests that pair this till with a server, a shop and a register. */
export function pairingHandlers(host: PairingHost, forgetCashier: () => void): RequestHandlers {
  return {
    async 'test-connection'(serverUrl, shopCode, token) {
      try {
        const answer = await askToConnect(host, withoutTrailingSlash(serverUrl), {
          shop_code: shopCode,
          token,
        });
        return {
          success: isSuccess(answer),
          message: answer.error || answer.message || '',
          shop_name: answer.shop_name || '',
          store_id: answer.store_id || 1,
        };
      } catch (error) {
        const message = `Ошибка подключения: ${errorText(error)}`;
        return { success: false, message, shop_name: '', store_id: 1 };
      }
    },

    async 'save-connection'(serverUrl, shopCode, token, storeId, leavesRecords) {
      const shop = { server_url: withoutTrailingSlash(serverUrl), shop_code: shopCode, token };
      const before = host.config.load();
      const database = databaseFor(before, shop);
      const isOtherShop = database.database_name !== currentDatabaseName(before);
      const unsentRecords = isOtherShop && !leavesRecords && (await describeUnsentRecords(host));
      if (unsentRecords) return { success: false, error: unsentRecords, leaves_records: true };
      if (isOtherShop) await abortShopWork(host);
      const isSaved = host.config.save({
        ...host.config.load(),
        ...(isOtherShop && CLEARED_SHOP_SETTINGS),
        ...shop,
        ...database,
        store_id: storeId || 1,
      });
      // Forget the store of the last sign-in. Otherwise requests would name it instead of the saved one.
      if (isSaved) updateSignedInCashier(host.state, { currentStoreId: null });
      if (isOtherShop && isSaved) {
        forgetCashier();
        await switchShopDatabase(host);
      }
      return toSaveAnswer(isSaved);
    },

    async 'get-cash-registers'() {
      // Use the store that was just saved. The last sign-in may have been in another one.
      const store = host.config.load().store_id || 1;
      try {
        return (await askServer(host, '/api/cashier-app/cash-registers', { store })) as IpcResult;
      } catch (error) {
        return { success: false, error: `Ошибка: ${errorText(error)}` };
      }
    },

    'save-cash-register'(id, name) {
      const config = host.config.load();
      config.cash_register_id = id;
      config.cash_register_name = name;
      return toSaveAnswer(host.config.save(config));
    },
  };
}

/** Opens the database of the new shop, and forgets what is in memory of the old shop. */
async function switchShopDatabase({ state, config, uploads, database }: PairingHost): Promise<void> {
  state.lastSyncTime = null;
  config.setSelectedCashier(null);
  uploads.forgetRejections();
  await database.close();
  state.shopTimezone = await database.getTimezone().catch(() => null);
}

/**
 * Returns a text for the cashier about the records that the old shop does not have yet, including refused
 * ones. Null if there are none, or if the database can't be read.
 */
async function describeUnsentRecords({ database }: PairingHost): Promise<string | null> {
  const [sales, refunds, repayments] = await Promise.all([
    database.getUnsyncedCount(),
    database.getUnsyncedRefunds().then((all) => all.length),
    database.getUnsyncedDebtPaymentsCount(),
  ]).catch(() => [0, 0, 0]);
  const parts = [
    sales && `продажи — ${sales}`,
    refunds && `возвраты — ${refunds}`,
    repayments && `погашения долга — ${repayments}`,
  ].filter(Boolean);
  if (parts.length === 0) return null;
  return `Для прежнего магазина ждут отправки: ${parts.join(', ')}. Касса отправит их, только когда снова будет подключена к нему.`;
}

/** Returns the answer to a page after a save of the settings. */
export function toSaveAnswer(isSaved: boolean): IpcResult {
  return isSaved ? { success: true } : { success: false, error: 'файл настроек не записан' };
}

function withoutTrailingSlash(address: string): string {
  return address.replace(/\/+$/, '');
}
