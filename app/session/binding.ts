import type { Host } from '../host.ts';
import { isSuccess } from '../link/answer.ts';
import { errorText, type IpcResult } from '../records/result.ts';

/** Ties this till to its shop server, its shop and its register. */
export function createBinding(host: Pick<Host, 'config' | 'http' | 'handle'>): void {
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

    'save-connection'(serverUrl, shopCode, token, storeId) {
      const config = host.config.load();
      config.server_url = withoutSlash(serverUrl);
      config.shop_code = shopCode;
      config.token = token;
      config.store_id = storeId || 1;
      return saveOutcome(host.config.save(config));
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

/** What a save of the settings really did. */
export function saveOutcome(isSaved: boolean): IpcResult {
  return isSaved ? { success: true } : { success: false, error: 'файл настроек не записан' };
}

function withoutSlash(address: string): string {
  return address.replace(/\/+$/, '');
}
