import type { Host, ServerAnswer } from '../host.ts';
import { errorText } from '../records/result.ts';
import { httpStatus, isNotJson } from '../server/answer.ts';
import { askServer } from '../server/ask-server.ts';
import { createServerSignOut } from './server-sign-out.ts';
import { updateSignedInCashier } from './signed-in-cashier.ts';

export type ServerSession = ReturnType<typeof createServerSession>;

/** The signed-in cashier's session on the shop server, as this till holds it. */
export function createServerSession(host: Pick<Host, 'state' | 'config' | 'http' | 'database'>) {
  const { state } = host;
  const serverSignOut = createServerSignOut(state);

  /** Takes the session that a sign-in brought into use and keeps it for a restart. */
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
      // The session is live on the server all the same; only a restart will miss the row.
      console.error('Сессия кассира не сохранена на этом компьютере:', errorText(error));
    }
  }

  /** While the server is away, a till without an open shift belongs to the cashier last signed in on it. */
  function rememberLastOnlineCashier(cashierId: number): void {
    const config = host.config.load();
    const known = config.last_online_cashier_id === cashierId ? config.last_online_cashier_name : '';
    const chosen = host.config.getSelectedCashier();
    config.last_online_cashier_id = cashierId;
    config.last_online_cashier_name = chosen?.display_name || chosen?.name || known;
    host.config.save(config);
  }

  /** Forgets the session in memory; its saved row stays. */
  function forgetSession(): void {
    updateSignedInCashier(state, { sessionId: null, currentCashierId: null });
  }

  /** Ends the session for good: in memory at once, then its saved row, and on the server when it can be reached. */
  async function endSession(): Promise<void> {
    const { sessionId } = state;
    const { server_url } = host.config.load();
    forgetSession();
    if (sessionId) void serverSignOut.endServerSession(sessionId, server_url);
    // After a restart only the row knows the session.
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
      // Read again: the cashier may have signed out while the server was asked, or another one in.
      const saved = state.sessionId ? null : await host.database.getSession();
      if (saved && !state.sessionId) {
        updateSignedInCashier(state, { sessionId: saved.session_id, currentCashierId: saved.cashier_id });
      }
      console.log('Сессия подтверждена сервером');
    }
    // A cashier who signed in while the server was asked has a new session, which stays.
    if (verdict === 'invalid' && state.sessionId === sessionId) forgetSession();
    return verdict === 'invalid';
  }

  /** "invalid" only on the server's own word: a broken proxy must not cost the cashier his session. */
  async function verifySession(sessionId: string): Promise<'valid' | 'invalid' | 'unknown'> {
    try {
      const query = new URLSearchParams({ session_id: sessionId });
      const answer = await askServer(host, `/api/cashier-app/verify-session?${query}`, { timeout: 10_000 });
      if (answer.valid === true) return 'valid';
      const status = httpStatus(answer);
      const isRefusal = answer.valid === false && !isNotJson(answer) && status < 500;
      if (isRefusal && answer.error !== 'Ошибка сервера') return 'invalid';
      console.log('Проверка сессии без решения сервера, status:', status);
    } catch (error) {
      console.log('Проверка сессии не удалась:', errorText(error));
    }
    return 'unknown';
  }

  /** False only when both are known and differ: sales must not go out under another cashier's name. */
  function isOfSelectedCashier(): boolean {
    const chosen = host.config.getSelectedCashier()?.id;
    const owner = host.state.currentCashierId;
    return !chosen || !owner || String(chosen) === String(owner);
  }

  /** `silent`: the till signs its cashier in by itself, after an outage. */
  function askToSignIn(cashierId: number, pin: string, silent?: true): Promise<ServerAnswer> {
    const body = {
      cashier_id: cashierId,
      pin,
      cash_register_id: host.config.load().cash_register_id,
      silent,
    };
    return askServer(host, '/api/cashier-app/login', { body, timeout: silent && 10_000 });
  }

  return {
    askToSignIn,
    adoptSession,
    forgetSession,
    endSession,
    checkSession,
    isOfSelectedCashier,
    endServerSession: serverSignOut.endServerSession,
  };
}
