import type { Host, Session } from '../host.ts';
import { errorText, type IpcResult } from '../records/result.ts';
import { isSuccess } from '../server/answer.ts';
import { askServer } from '../server/ask.ts';
import { bindingHandlers, saveOutcome } from './binding.ts';
import { localShiftHandlers } from './local-shift.ts';
import { createOnlineRecovery } from './online-recovery.ts';
import { createReturnOnline } from './return-online.ts';
import { createServerSession } from './server-session.ts';
import { setSignedIn } from './signed-in.ts';

/** Who works at this till: the chosen cashier, his sign-in and the shift that stands open here. */
export function createSession(
  host: Pick<Host, 'state' | 'config' | 'http' | 'database' | 'window' | 'uploads' | 'handle'>,
): Session {
  const recovery = createOnlineRecovery();
  const session = createServerSession(host);
  const returnOnline = createReturnOnline(host, session, recovery);

  /** Counts the times that somebody left: a sign-in that was begun before lets nobody in. */
  let departures = 0;

  function admit(cashierId: number, pin: string): void {
    recovery.stashPin(cashierId, pin);
    setSignedIn(host.state, { checkedCashierId: cashierId });
  }

  function maySell(): boolean {
    const { checkedCashierId } = host.state;
    return (
      Boolean(checkedCashierId) && String(checkedCashierId) === String(host.config.getSelectedCashier()?.id)
    );
  }

  function lock(): void {
    departures++;
    setSignedIn(host.state, { checkedCashierId: null });
  }

  function forgetCashier(): void {
    lock();
    session.drop();
    recovery.clearPin();
  }

  function signOut(): Promise<void> {
    const ended = session.end();
    forgetCashier();
    return ended;
  }

  function enterStore(storeId: number): void {
    setSignedIn(host.state, { currentStoreId: storeId });
  }

  host.handle({
    async 'get-cashiers'() {
      enterStore(host.config.load().store_id || 1);
      try {
        return (await askServer(host, '/api/cashier-app/cashiers')) as IpcResult;
      } catch (error) {
        return { success: false, error: `Ошибка: ${errorText(error)}` };
      }
    },

    async login(cashierId, pin) {
      const before = departures;
      const { server_url } = host.config.load();
      try {
        const answer = await session.askToSignIn(cashierId, pin);
        if (!isSuccess(answer)) return answer as IpcResult;
        if (departures !== before) {
          if (answer.session_id) void session.dismiss(answer.session_id, server_url);
          return { success: false, error: 'Вход отменён' };
        }
        admit(cashierId, pin);
        await session.adopt(cashierId, answer);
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

    ...bindingHandlers(host, forgetCashier),
    ...localShiftHandlers(host),
  });

  return {
    signOut,
    admit,
    maySell,
    lock,
    enterStore,
    checkSession: session.check,
    dropSession: session.drop,
    sessionOwnerMatchesSelectedCashier: session.isOfSelectedCashier,
    attemptSilentRelogin: returnOnline.attemptSilentRelogin,
    shouldOfferAutoSwitch: recovery.shouldOfferAutoSwitch,
  };
}
