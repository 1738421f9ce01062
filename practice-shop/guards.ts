import { type Call, type Handler, type Routes, readCookie, refuse } from './http.ts';
import { readSettings, type Settings } from './settings.ts';

/** A request whose sender was let in, with the shop's rules at hand. */
export interface TillCall extends Call {
  settings: Settings;
}

/** Lets only the shop's own tills in: they name the shop, its token and, unless told otherwise, the store. */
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

/** A request of a POS page, sent under a cashier's session. */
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
