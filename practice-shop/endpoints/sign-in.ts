/*
 * Lists the cashiers for the till's sign-in window, starts their sessions and checks sessions that
 * already exist. signIn writes a row to sessions and returns its id, and later requests present
 * that id. The redirect then turns it into a cookie for the browser window. It sits outside
 * routesForTills, unlike the other routes here.
 */
import { randomBytes } from 'node:crypto';
import type { Cashier } from '../../app/records/people.ts';
import { findSession, routesForTills, sessionCookie, type TillCall } from '../guards.ts';
import { type Call, jsonAnswer, type Routes, redirectAnswer, refuse } from '../http.ts';
import { pinMatches } from '../pins.ts';
import { shopTime } from '../shop-time.ts';

function listCashiers({ db, settings }: TillCall): object {
  const allowed_registers = db.prepare('SELECT id, name FROM registers ORDER BY id').all();
  // The condition on closed_at belongs to the join. In WHERE it would be tested after the join and
  // would drop cashiers whose shifts are all closed.
  const rows = db
    .prepare(
      `SELECT people.id, username, name, pin_hash IS NOT NULL AS has_pin, opened_at, register_id
       FROM people LEFT JOIN shifts ON cashier_id = people.id AND closed_at IS NULL
       WHERE role = 'cashier' AND NOT locked ORDER BY people.id`,
    )
    .all();
  // The PIN hash itself is not selected, just whether there is one. Each cashier gets the same
  // full list of registers.
  const list = rows.map((row) => ({
    id: row.id,
    username: row.username,
    name: row.name,
    display_name: row.name,
    has_pin: Boolean(row.has_pin),
    has_open_shift: Boolean(row.opened_at),
    shift_opened_at: row.opened_at ? shopTime(String(row.opened_at), settings) : null,
    register_id: row.register_id,
    allowed_registers,
  })) as Cashier[];
  return { success: true, cashiers: list };
}

/**
 * Starts a cashier's session at a register and returns its id. If the cashier has a PIN, it must be right.
 * Without a PIN, the cashier is accepted only if `pinNeeded` is false.
 */
export function signIn(
  { db, body }: Pick<Call, 'db' | 'body'>,
  { pinNeeded }: { pinNeeded: boolean },
): string {
  // A locked cashier is answered like an unknown one.
  const cashier = db
    .prepare("SELECT id, pin_hash FROM people WHERE id = ? AND role = 'cashier' AND NOT locked")
    .get(Number(body.cashier_id)) as { id: number; pin_hash: string | null } | undefined;
  if (!cashier) refuse(404, 'Кассир не найден');
  // Once a PIN is set it is always checked, whatever `pinNeeded` says.
  const isPinAccepted = cashier.pin_hash ? pinMatches(body.pin, cashier.pin_hash) : !pinNeeded;
  if (!isPinAccepted) refuse(401, 'Неверный PIN-код');
  // A missing register or 0 becomes null, and the session starts without one. A number that is
  // given must exist.
  const register = Number(body.cash_register_id) || null;
  if (register && !db.prepare('SELECT 1 FROM registers WHERE id = ?').get(register))
    refuse(404, 'Касса не найдена');
  // 24 random bytes become 32 characters that can stand in an address or a cookie without
  // escaping.
  const id = randomBytes(24).toString('base64url');
  db.prepare('INSERT INTO sessions (id, cashier_id, register_id, created_at) VALUES (?, ?, ?, ?)').run(
    id,
    cashier.id,
    register,
    new Date().toISOString(),
  );
  return id;
}

/**
 * HttpOnly hides the cookie from scripts on the page. With SameSite=Lax it is still sent when the
 * window itself opens a page of the shop.
 */
export function sessionCookieHeader(id: string): Record<string, string> {
  return { 'set-cookie': `${sessionCookie}=${id}; Path=/; HttpOnly; SameSite=Lax` };
}

/**
 * The till's main window opens this address itself and can't send the shop's headers. So the session id is
 * checked instead.
 */
function redirectToPos(call: Call): object {
  const session = findSession(call, call.query.get('session_id'));
  // The cookie is set together with the redirect, so the request for /pos already carries it.
  return session ? redirectAnswer('/pos', sessionCookieHeader(session.id)) : redirectAnswer('/login');
}

export const signInRoutes: Routes = {
  'GET /api/cashier-app/auth-redirect': redirectToPos,
  ...routesForTills({
    'GET /api/cashier-app/cashiers': listCashiers,
    'POST /api/cashier-app/login': (call) => ({
      success: true,
      session_id: signIn(call, { pinNeeded: true }),
      store_id: call.settings.store_id,
    }),
    'GET /api/cashier-app/verify-session': (call) => {
      // An ended session is answered with 401 and `valid: false`, so the status and the body
      // agree.
      const session = findSession(call, call.query.get('session_id'));
      return session
        ? { success: true, valid: true, cashier_id: session.cashier_id }
        : jsonAnswer({ success: false, valid: false, error: 'Сессия завершена' }, 401);
    },
  }),
};
