import type { Host, Session } from '../host.ts';
import { errorText, type IpcResult } from '../records/result.ts';
import { isSuccess } from '../server/answer.ts';
import { saveOutcome } from './binding.ts';
import { localShiftHandlers } from './local-shift.ts';
import { createOnlineRecovery } from './online-recovery.ts';
import { createReturnOnline } from './return-online.ts';
import { createServerSession } from './server-session.ts';

/** Who works at this till: the chosen cashier, his sign-in and the shift that stands open here. */
export function createSession(
  host: Pick<Host, 'state' | 'config' | 'http' | 'database' | 'window' | 'handle'>,
): Session {
  const recovery = createOnlineRecovery();
  const session = createServerSession(host);
  const returnOnline = createReturnOnline(host, session, recovery);

  async function signOut(): Promise<void> {
    session.drop();
    recovery.clearPin();
    await host.database.clearSession();
  }

  host.handle({
    async 'get-cashiers'() {
      const config = host.config.load();
      host.state.currentStoreId = config.store_id || 1;
      const headers = host.http.shopHeaders(config);
      try {
        const url = `${config.server_url}/api/cashier-app/cashiers`;
        return (await host.http.httpRequest(url, { headers })) as IpcResult;
      } catch (error) {
        return { success: false, error: `Ошибка: ${errorText(error)}` };
      }
    },

    async login(cashierId, pin) {
      const config = host.config.load();
      try {
        const answer = await host.http.httpRequest(`${config.server_url}/api/cashier-app/login`, {
          method: 'POST',
          headers: { 'Content-Type': 'application/json', ...host.http.shopHeaders(config) },
          body: JSON.stringify({
            cashier_id: cashierId,
            pin,
            cash_register_id: config.cash_register_id,
          }),
        });
        if (isSuccess(answer)) {
          recovery.stashPin(cashierId, pin);
          await session.adopt(cashierId, answer);
        }
        return answer as IpcResult;
      } catch (error) {
        return { success: false, error: `Ошибка: ${errorText(error)}` };
      }
    },

    async logout() {
      await signOut();
      return { success: true };
    },

    'get-selected-cashier': () => host.config.getSelectedCashier(),

    'set-selected-cashier'(cashier) {
      host.config.setSelectedCashier(cashier);
      return { success: true };
    },

    'get-last-online-cashier'() {
      const config = host.config.load();
      return {
        cashier_id: config.last_online_cashier_id || null,
        cashier_name: config.last_online_cashier_name || '',
      };
    },

    'clear-last-online-cashier'() {
      const config = host.config.load();
      config.last_online_cashier_id = null;
      config.last_online_cashier_name = '';
      return saveOutcome(host.config.save(config));
    },

    'auto-online-go': returnOnline.go,

    ...localShiftHandlers(host),
  });

  return {
    signOut,
    verifySessionOnServer: session.verify,
    sessionOwnerMatchesSelectedCashier: session.isOfSelectedCashier,
    attemptSilentRelogin: returnOnline.attemptSilentRelogin,
    stashPin: recovery.stashPin,
    clearPin: recovery.clearPin,
    shouldOfferAutoSwitch: recovery.shouldOfferAutoSwitch,
  };
}
