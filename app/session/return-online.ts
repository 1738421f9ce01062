/*
 * Works in two separate steps: a silent sign-in gets a server session while there is none, and a
 * later request from the offline page uses that session to open the POS page. Both steps share
 * `host.state.sessionId`, and `recovery` holds the PIN and the times of the last attempts.
 */
import type { Host } from '../host.ts';
import { errorText, type IpcResult } from '../records/result.ts';
import { steadyNow } from '../steady-clock.ts';
import type { OnlineRecovery } from './online-recovery.ts';
import type { ServerSession } from './server-session.ts';

/** Brings the till back from the offline page to the server's POS page. */
export function createReturnToOnline(
  host: Pick<Host, 'state' | 'config' | 'window'>,
  session: ServerSession,
  recovery: OnlineRecovery,
) {
  /** Signs the cashier in again with the PIN from memory. Returns true if this has made a new session. */
  async function attemptSilentRelogin(): Promise<boolean> {
    // One reading serves both the check and the attempt, so the next pause is counted from the
    // start of this sign-in, not from its answer.
    const now = steadyNow();
    if (host.state.sessionId || !recovery.shouldAttemptSilentLogin(now)) return false;
    const config = host.config.load();
    // Checked before the attempt, because `trySilentLogin` starts the pause even if the request
    // then fails.
    if (!config.server_url || !config.shop_code || !config.token) return false;

    const login = await recovery.trySilentLogin({
      signIn: (cashierId, pin) => session.requestSignIn(cashierId, pin, true),
      now,
    });
    if (!login.attempted) return false;
    // `explicit` is true if the server answered without a sign-in, which can use up the PIN's
    // tries. It is false for a failed request or a cashier who has left.
    if (!login.success) {
      const kind = login.explicit ? 'отказ сервера' : 'сеть';
      console.log(`[online-recovery] Тихий вход не удался (${kind}):`, login.error);
      return false;
    }
    // The check at the top is out of date after the wait. A session made meanwhile by hand must
    // not be replaced by this one.
    if (host.state.sessionId) {
      console.log('[online-recovery] Кассир уже вошёл сам, тихая сессия не нужна');
      return false;
    }
    await session.adoptSession(login.cashierId, login.data);
    console.log('[online-recovery] Тихий вход выполнен, кассир', login.cashierId);
    return true;
  }

  /** Opens the server's POS page. The offline page calls this when nobody is using the till. */
  function returnToOnlinePage(): IpcResult {
    const failedAnswer = (error: string): IpcResult => ({ success: false, error });
    const { isOnline, forceOffline, sessionId } = host.state;
    if (forceOffline || !isOnline || !sessionId) return failedAnswer('Нет сети или серверной сессии');
    try {
      const window = host.window.current();
      if (!window || window.isDestroyed()) return failedAnswer('Нет окна');
      if (!host.window.isOnPosOfflinePage()) return failedAnswer('Касса уже не на оффлайн-странице');
      if (!session.isOfSelectedCashier()) {
        session.forgetSession();
        return failedAnswer('Сессия принадлежит другому кассиру');
      }
      // This check comes before the attempt is marked, so a refusal up to here does not delay the
      // next offer.
      if (!host.config.load().server_url) return failedAnswer('Не настроен адрес сервера');
      // Marked before the page is opened, so the pause also applies if opening it fails.
      recovery.markSwitchAttempt(steadyNow());
      console.log('[online-recovery] Переключаем кассу в онлайн-режим');
      host.window.showServerPos(sessionId);
      return { success: true };
    } catch (error) {
      return failedAnswer(errorText(error));
    }
  }

  return { attemptSilentRelogin, returnToOnlinePage };
}
