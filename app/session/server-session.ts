import type { Host, ServerAnswer, Session } from '../host.ts';
import { errorText } from '../records/result.ts';
import { httpStatus, isNotJson } from '../server/answer.ts';

export type ServerSession = ReturnType<typeof createServerSession>;

/** The signed-in cashier's session on the shop server, as this till holds it. */
export function createServerSession(host: Pick<Host, 'state' | 'config' | 'http' | 'database'>) {
  /** Takes the session that a sign-in brought into use and keeps it for a restart. */
  async function adopt(cashierId: number, answer: ServerAnswer): Promise<void> {
    host.state.sessionId = answer.session_id || null;
    host.state.currentCashierId = cashierId;
    if (answer.store_id) host.state.currentStoreId = answer.store_id;
    rememberCashier(cashierId);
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
  function rememberCashier(cashierId: number): void {
    const config = host.config.load();
    const known = config.last_online_cashier_id === cashierId ? config.last_online_cashier_name : '';
    const chosen = host.config.getSelectedCashier();
    config.last_online_cashier_id = cashierId;
    config.last_online_cashier_name = chosen?.display_name || chosen?.name || known;
    host.config.save(config);
  }

  /** Forgets the session in memory; its saved row stays. */
  function drop(): void {
    host.state.sessionId = null;
    host.state.currentCashierId = null;
  }

  /** "invalid" only on the server's own word: a broken proxy must not cost the cashier his session. */
  async function verify(sessionId: string): ReturnType<Session['verifySessionOnServer']> {
    try {
      const config = host.config.load();
      const query = new URLSearchParams({ session_id: sessionId });
      const url = `${config.server_url}/api/cashier-app/verify-session?${query}`;
      const headers = host.http.shopHeaders(config);
      const answer = await host.http.httpRequest(url, { headers, timeout: 10_000 });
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

  return { adopt, drop, verify, isOfSelectedCashier };
}
