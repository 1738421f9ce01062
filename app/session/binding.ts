import type { Host } from '../host.ts';
import { errorText, type IpcResult } from '../records/result.ts';
import { isSuccess } from '../server/answer.ts';
import { endShopWork } from '../sync/shop-work.ts';

type BindingHost = Pick<Host, 'state' | 'config' | 'http' | 'database' | 'uploads' | 'session' | 'handle'>;

/** Settings that mean nothing in another shop, and that no answer of its server would replace. */
const OF_ONE_SHOP = {
  cash_register_id: null,
  cash_register_name: '',
  last_online_cashier_id: null,
  last_online_cashier_name: '',
};

/** Ties this till to its shop server, its shop and its register. */
export function createBinding(host: BindingHost): void {
  host.handle({
    async 'test-connection'(serverUrl, shopCode, token) {
      try {
        const answer = await host.http.httpRequest(`${withoutSlash(serverUrl)}/api/cashier-app/connect`, {
          method: 'POST',
          headers: { 'Content-Type': 'application/json' },
          body: JSON.stringify({ shop_code: shopCode, token }),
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

    async 'save-connection'(serverUrl, shopCode, token, storeId) {
      const isOtherShop = host.config.load().shop_code !== shopCode;
      if (isOtherShop) await endShopWork(host);
      const isSaved = host.config.save({
        ...host.config.load(),
        ...(isOtherShop && OF_ONE_SHOP),
        server_url: withoutSlash(serverUrl),
        shop_code: shopCode,
        token,
        store_id: storeId || 1,
      });
      if (isOtherShop && isSaved) await enterShop(host);
      return saveOutcome(isSaved);
    },

    async 'get-cash-registers'() {
      const config = host.config.load();
      // The store being bound now, which need not be that of an earlier sign-in.
      const headers = { ...host.http.shopHeaders(config), 'X-Store-Id': String(config.store_id || 1) };
      try {
        const url = `${config.server_url}/api/cashier-app/cash-registers`;
        return (await host.http.httpRequest(url, { headers })) as IpcResult;
      } catch (error) {
        return { success: false, error: `Ошибка: ${errorText(error)}` };
      }
    },

    'save-cash-register'(id, name) {
      const config = host.config.load();
      config.cash_register_id = id;
      config.cash_register_name = name;
      return saveOutcome(host.config.save(config));
    },
  });
}

/** Opens the database of the shop that the settings name by now; of the one before, nothing stays in memory. */
async function enterShop({ state, config, session, uploads, database }: BindingHost): Promise<void> {
  state.sessionId = null;
  state.currentCashierId = null;
  state.currentStoreId = null;
  state.lastSyncTime = null;
  config.setSelectedCashier(null);
  session.clearPin();
  uploads.forgetRejections();
  await database.close();
  state.shopTimezone = await database.getTimezone().catch(() => null);
}

/** What a save of the settings really did. */
export function saveOutcome(isSaved: boolean): IpcResult {
  return isSaved ? { success: true } : { success: false, error: 'файл настроек не записан' };
}

function withoutSlash(address: string): string {
  return address.replace(/\/+$/, '');
}
