import type { Host, ServerAnswer } from '../host.ts';
import { errorText, isConclusiveAnswer } from '../records/result.ts';
import { httpStatus, isNotJson } from '../server/answer.ts';
import { askServer } from '../server/ask-server.ts';
import { createServerSignOut } from './server-sign-out.ts';
import { updateSignedInCashier } from './signed-in-cashier.ts';

export type ServerSession = ReturnType<typeof createServerSession>;

/** The server's error text if it could not do its work, whatever the status is. */
const SERVER_FAILED = 'Ошибка сервера';

/** The cashier's session on the server, as this till knows it. */
export function createServerSession(host: Pick<Host, 'state' | 'config' | 'http' | 'database'>) {
  const { state } = host;
  const serverSignOut = createServerSignOut(state);

  /** Uses the session of a successful sign-in, and saves it for a restart. */
  async function adoptSession(cashierId: number, answer: ServerAnswer): Promise<void> {
    updateSignedInCashier(state, {
      sessionId: answer.session_id || null,
      currentCashierId: cashierId,
      currentStoreId: answer.store_id || state.currentStoreId,
    });
    serverSignOut.retryFailed();
    rememberLastOnlineCashier(cashierId);
    try {
      const saved = await host.database.saveSession({
        session_id: answer.session_id,
        cashier_id: cashierId,
        cashier_name: host.config.getSelectedCashier()?.display_name || '',
        created_at: new Date().toISOString(),
      });
      if (!saved.success) throw new Error(saved.error);
    } catch (error) {
      // The session still works, but the till can't use it again after a restart.
      console.error('Сессия кассира не сохранена на этом компьютере:', errorText(error));
    }
  }

  /**
   * Saves who last signed in online. If no shift is open, only this cashier can sign in without the server.
   */
  function rememberLastOnlineCashier(cashierId: number): void {
    const config = host.config.load();
    const known = config.last_online_cashier_id === cashierId ? config.last_online_cashier_name : '';
    const chosen = host.config.getSelectedCashier();
    config.last_online_cashier_id = cashierId;
    config.last_online_cashier_name = chosen?.display_name || chosen?.name || known;
    host.config.save(config);
  }

  /** Forgets the session in memory. The saved session stays. */
  function forgetSession(): void {
    updateSignedInCashier(state, { sessionId: null, currentCashierId: null });
  }

  /** Ends the session in memory, in the database, and on the server as soon as it can be reached. */
  async function endSession(): Promise<void> {
    const { sessionId } = state;
    const { server_url } = host.config.load();
    forgetSession();
    if (sessionId) void serverSignOut.endServerSession(sessionId, server_url);
    // After a restart the session may be only in the database.
    const saved = await host.database.getSession().catch(() => null);
    if (saved?.session_id && saved.session_id !== sessionId)
      void serverSignOut.endServerSession(saved.session_id, server_url);
    await host.database.clearSession();
  }

  async function checkSession(): Promise<boolean> {
    serverSignOut.retryFailed();
    const sessionId = state.sessionId ?? (await host.database.getSession())?.session_id;
    if (!sessionId) return false;
    const verdict = await verifySession(sessionId);
    if (verdict === 'valid') {
      // Read the saved session again, because the cashier may have signed out during the check.
      const saved = state.sessionId ? null : await host.database.getSession();
      if (saved && !state.sessionId) {
        updateSignedInCashier(state, { sessionId: saved.session_id, currentCashierId: saved.cashier_id });
      }
      console.log('Сессия подтверждена сервером');
    }
    if (verdict === 'invalid') await forgetEndedSession(sessionId);
    return verdict === 'invalid';
  }

  /**
   * Also deletes the saved session. Otherwise the cashier would be told after every outage that it has ended.
   * If a cashier has signed in during the check, there is a new session, which must stay.
   */
  async function forgetEndedSession(sessionId: string): Promise<void> {
    if (state.sessionId === sessionId) forgetSession();
    const saved = await host.database.getSession().catch(() => null);
    if (saved?.session_id === sessionId) await host.database.clearSession().catch(() => {});
  }

  /** "invalid" only if the server itself says so. A proxy's error must not end the cashier's session. */
  async function verifySession(sessionId: string): Promise<'valid' | 'invalid' | 'unknown'> {
    try {
      const query = new URLSearchParams({ session_id: sessionId });
      const answer = await askServer(host, `/api/cashier-app/verify-session?${query}`, { timeout: 10_000 });
      if (answer.valid === true) return 'valid';
      const status = httpStatus(answer);
      const isRefusal = answer.valid === false && !isNotJson(answer) && status < 500;
      if (isRefusal && answer.error !== SERVER_FAILED) return 'invalid';
      console.log('Проверка сессии без решения сервера, status:', status);
    } catch (error) {
      console.log('Проверка сессии не удалась:', errorText(error));
    }
    return 'unknown';
  }

  /**
   * Whether the session belongs to the selected cashier. Otherwise sales would be sent in another cashier's
   * name. Also true if one of the two cashiers is unknown.
   */
  function isOfSelectedCashier(): boolean {
    const chosen = host.config.getSelectedCashier()?.id;
    const owner = host.state.currentCashierId;
    return !chosen || !owner || String(chosen) === String(owner);
  }

  /**
   * Throws if the server has neither accepted nor refused the PIN. A 500 with a reason is a refusal.
   * `silent`: the till signs the cashier in by itself after an outage.
   */
  async function requestSignIn(cashierId: number, pin: string, silent?: true): Promise<ServerAnswer> {
    const body = {
      cashier_id: cashierId,
      pin,
      cash_register_id: host.config.load().cash_register_id,
      silent,
    };
    const answer = await askServer(host, '/api/cashier-app/login', { body, timeout: silent && 10_000 });
    const status = httpStatus(answer);
    const isAnswered = answer.error
      ? status <= 500 && answer.error !== SERVER_FAILED
      : isConclusiveAnswer(status, answer);
    if (!isAnswered) throw new Error(`HTTP ${status}`);
    return answer;
  }

  return {
    requestSignIn,
    adoptSession,
    forgetSession,
    endSession,
    checkSession,
    isOfSelectedCashier,
    endServerSession: serverSignOut.endServerSession,
  };
}
