import { type Call, type Handler, type Routes, readCookie, refuse } from './http.ts';
import { readSettings, type Settings } from './settings.ts';

/** A request from a sender who was checked, together with the shop's settings. */
export interface TillCall extends Call {
  settings: Settings;
}

/**
 * Accepts requests only from the shop's own tills. Their headers must contain the shop's code, its token and,
 * unless `store` is false, the id of the store.
 */
export function routesForTills(
  routes: Record<string, (call: TillCall) => object>,
  { store = true }: { store?: boolean } = {},
): Routes {
  return guardRoutes(routes, (call: Call): TillCall => {
    const settings = readSettings(call.db);
    checkShopToken(settings, call.headers['x-shop-code'], call.headers['x-cashier-token']);
    if (store && call.headers['x-store-id'] !== String(settings.store_id)) refuse(403, 'Нет такого магазина');
    return { ...call, settings };
  });
}

export function checkShopToken(settings: Settings, code: unknown, token: unknown): void {
  if (code !== settings.shop_code || token !== settings.token) refuse(401, 'Неверный код магазина или токен');
}

export interface Session {
  id: string;
  cashier_id: number;
  register_id: number | null;
}

/** A request from a POS page, with the session of the signed-in cashier. */
export interface CashierCall extends TillCall {
  session: Session;
}

export const sessionCookie = 'torvel_session';

export function routesForCashiers(routes: Record<string, (call: CashierCall) => object>): Routes {
  return guardRoutes(routes, (call: Call): CashierCall => {
    const session = findSession(call, readCookie(call.headers, sessionCookie));
    if (!session) refuse(401, 'Сессия кассира истекла');
    return { ...call, settings: readSettings(call.db), session };
  });
}

export function findSession({ db }: Pick<Call, 'db'>, id: string | null): Session | null {
  const sessionSql = 'SELECT id, cashier_id, register_id FROM sessions WHERE id = ? AND ended_at IS NULL';
  return (db.prepare(sessionSql).get(id) as Session | undefined) ?? null;
}

function guardRoutes<Checked>(
  routes: Record<string, (call: Checked) => object>,
  check: (call: Call) => Checked,
): Routes {
  const guardedRoutes = Object.entries(routes).map(([route, handler]): [string, Handler] => [
    route,
    (call: Call) => handler(check(call)),
  ]);
  return Object.fromEntries(guardedRoutes);
}
