import { type Call, cookie, type Handler, type Routes, refuse } from './http.ts';
import { readSettings, type Settings } from './settings.ts';

/** A request whose sender was let in, with the shop's rules at hand. */
export interface TillCall extends Call {
  settings: Settings;
}

/** Lets only the shop's own tills in: they name the shop, its token and, unless told otherwise, the store. */
export function forTills(
  routes: Record<string, (call: TillCall) => object>,
  { store = true }: { store?: boolean } = {},
): Routes {
  return guarded(routes, (call: Call): TillCall => {
    const settings = readSettings(call.db);
    checkShop(settings, call.headers['x-shop-code'], call.headers['x-cashier-token']);
    if (store && call.headers['x-store-id'] !== String(settings.store_id)) refuse(403, 'Нет такого магазина');
    return { ...call, settings };
  });
}

export function checkShop(settings: Settings, code: unknown, token: unknown): void {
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

export function forCashiers(routes: Record<string, (call: CashierCall) => object>): Routes {
  return guarded(routes, (call: Call): CashierCall => {
    const session = findSession(call, cookie(call.headers, sessionCookie));
    if (!session) refuse(401, 'Сессия кассира истекла');
    return { ...call, settings: readSettings(call.db), session };
  });
}

export function findSession({ db }: Pick<Call, 'db'>, id: string | null): Session | null {
  const live = 'SELECT id, cashier_id, register_id FROM sessions WHERE id = ? AND ended_at IS NULL';
  return (db.prepare(live).get(id) as Session | undefined) ?? null;
}

function guarded<Checked>(
  routes: Record<string, (call: Checked) => object>,
  check: (call: Call) => Checked,
): Routes {
  const behind = Object.entries(routes).map(([route, handler]): [string, Handler] => [
    route,
    (call: Call) => handler(check(call)),
  ]);
  return Object.fromEntries(behind);
}
