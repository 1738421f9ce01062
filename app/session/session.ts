/*
 * Joins the parts of a cashier's session into one object and registers the handlers through which
 * the till's pages use it. The parts share host.state: a login asks the server, admits the
 * cashier, then adopts the session, and a sign-out undoes this. Two facts are kept apart there:
 * checkedCashierId says whose PIN was accepted and decides about selling, while sessionId is the
 * session on the server. Since requests take time, a login compares signOutCount before and after
 * each wait.
 */
import type { Host, Session } from '../host.ts';
import { errorText, type IpcResult } from '../records/result.ts';
import { isSuccess } from '../server/answer.ts';
import { askServer } from '../server/ask-server.ts';
import { createPinKeeper } from './accepted-pins.ts';
import { localShiftHandlers } from './local-shift.ts';
import { createOnlineRecovery } from './online-recovery.ts';
import { pairingHandlers, toSaveAnswer } from './pairing.ts';
import { createReturnToOnline } from './return-online.ts';
import { createServerSession } from './server-session.ts';
import { updateSignedInCashier } from './signed-in-cashier.ts';

/** Manages who works at this till: the selected cashier, the sign-in and the local shift. */
export function createSession(
  host: Pick<Host, 'state' | 'config' | 'http' | 'database' | 'window' | 'uploads' | 'sync' | 'handle'>,
): Session {
  // One instance for both users: the PIN that admit stores here is the one that a silent sign-in
  // takes.
  const recovery = createOnlineRecovery();
  const session = createServerSession(host);
  const returnToOnline = createReturnToOnline(host, session, recovery);
  const keepAcceptedPin = createPinKeeper(host);

  /** Grows each time a cashier leaves the till. A sign-in that began before that is cancelled. */
  let signOutCount = 0;

  function admit(cashierId: number, pin: string): void {
    recovery.stashPin(cashierId, pin);
    updateSignedInCashier(host.state, { checkedCashierId: cashierId });
  }

  // Needs no server session. Ids are compared as text, so 7 and "7" are the same cashier. After
  // another cashier is selected this is false until that one is admitted.
  function maySell(): boolean {
    const { checkedCashierId } = host.state;
    return (
      Boolean(checkedCashierId) && String(checkedCashierId) === String(host.config.getSelectedCashier()?.id)
    );
  }

  // The PIN in memory and the server session stay. forgetCashier removes these too.
  function lock(): void {
    signOutCount++;
    updateSignedInCashier(host.state, { checkedCashierId: null });
  }

  function forgetCashier(): void {
    lock();
    session.forgetSession();
    recovery.clearPin();
  }

  function signOut(): Promise<void> {
    // Must come before forgetCashier. endSession reads the session id from the state before its
    // first wait, and forgetCashier sets it to null.
    const ended = session.endSession();
    forgetCashier();
    return ended;
  }

  function enterStore(storeId: number): void {
    updateSignedInCashier(host.state, { currentStoreId: storeId });
  }

  host.handle({
    async 'get-cashiers'() {
      // Goes back to the paired store, so that the store of the last sign-in does not decide which
      // cashiers are listed.
      enterStore(host.config.load().store_id || 1);
      try {
        return (await askServer(host, '/api/cashier-app/cashiers')) as IpcResult;
      } catch (error) {
        return { success: false, error: `Ошибка: ${errorText(error)}` };
      }
    },

    async login(cashierId, pin) {
      const signOutsBefore = signOutCount;
      // Read before the request, because the till may be paired with another server meanwhile, and
      // a cancelled session must be ended where it began.
      const { server_url } = host.config.load();
      try {
        const answer = await session.requestSignIn(cashierId, pin);
        if (!isSuccess(answer)) return answer as IpcResult;
        if (signOutCount !== signOutsBefore) {
          if (answer.session_id) void session.endServerSession(answer.session_id, server_url);
          return { success: false, error: 'Вход отменён' };
        }
        // Nothing waits between admit and the state change at the start of adoptSession, so no
        // other code sees one without the other.
        admit(cashierId, pin);
        await session.adoptSession(cashierId, answer);
        // Checked again, because the cashier may have left while the session was being saved.
        if (signOutCount === signOutsBefore) void keepAcceptedPin('cashier', cashierId, pin);
        return answer as IpcResult;
      } catch (error) {
        return { success: false, error: `Ошибка: ${errorText(error)}`, is_unanswered: true };
      }
    },

    async logout() {
      await signOut();
      return { success: true };
    },

    'keep-admin-pin': (adminId, pin) => keepAcceptedPin('admin', adminId, pin),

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
      return toSaveAnswer(host.config.save(config));
    },

    'auto-online-go': returnToOnline.returnToOnlinePage,

    ...pairingHandlers(host, forgetCashier),
    ...localShiftHandlers(host),
  });

  return {
    signOut,
    admit,
    maySell,
    lock,
    enterStore,
    checkSession: session.checkSession,
    dropSession: session.forgetSession,
    sessionOwnerMatchesSelectedCashier: session.isOfSelectedCashier,
    attemptSilentRelogin: returnToOnline.attemptSilentRelogin,
    shouldOfferAutoSwitch: recovery.shouldOfferAutoSwitch,
  };
}
