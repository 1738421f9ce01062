/*
 * Answers the till's requests that stand apart from selling: the health check, page versions, the
 * cashier list, the administrator's PIN and several kinds of reports. Everything except the health
 * check goes through `forCashiers`. The reports end in `keepReports`, each under the name of its
 * kind.
 */
import { randomUUID } from 'node:crypto';
import { type CashierCall, forCashiers } from '../guards.ts';
import type { Routes } from '../http.ts';
import { asOnce } from '../once.ts';
import { pinMatches } from '../pins.ts';
import { keepReports } from '../reports.ts';
import { pageVersions } from '../versions.ts';

/**
 * The age limit for connection drops, in milliseconds.
 */
const month = 30 * 24 * 3600_000;

/** Every try is written down, the wrong ones too. */
function verifyAdminPin({ db, session, body }: CashierCall): object {
  const admins = db
    .prepare("SELECT id, name, pin_hash FROM people WHERE role = 'admin' AND NOT locked")
    .all();
  // The till sends a PIN without a name, so it is tried against each unlocked administrator until
  // one fits. If two share a PIN, the first row found gets the credit.
  const admin = admins.find((one) => pinMatches(body.pin, String(one.pin_hash)));
  const authorization_id = randomUUID();
  const attempt = {
    authorization_id,
    admin_id: admin?.id ?? null,
    cashier_id: session.cashier_id,
    action_type: body.action_type,
    details: body.details,
    success: Boolean(admin),
    created_at: new Date().toISOString(),
  };
  // The attempt is stored before the result is looked at, so the early return below cannot skip
  // it. After a wrong PIN the stored row has a null `admin_id`, and the till does not get the
  // `authorization_id`.
  keepReports(db, 'admin_authorization', [attempt]);
  if (!admin) return { success: false, message: 'Неверный PIN' };
  return { success: true, admin_id: admin.id, admin_name: admin.name, authorization_id };
}

interface Episode {
  id: string;
  started_at: number;
  ended_at: number;
}

/** Times come by the till's clock, together with what that clock says now. */
function connectionDrops({ db, body }: CashierCall): object {
  // Positive when the till's clock is ahead. A till that is 5 minutes ahead gives 300000, and a
  // drop that ended at 12:05 by its clock is stored as 12:00. Without `client_now` the result is
  // NaN, which becomes 0, so the times stay as sent.
  const fast = Number(body.client_now) - Date.now() || 0;
  const episodes = (body.episodes ?? []) as Episode[];
  // The age is checked on the corrected time, so a wrong till clock does not reject a recent drop.
  // An episode without an id or without a numeric end time is rejected too.
  const taken = episodes.filter(({ id, ended_at }) => id && ended_at - fast > Date.now() - month);
  const corrected = taken.map((episode) => ({
    ...episode,
    started_at: episode.started_at - fast,
    ended_at: episode.ended_at - fast,
    source: body.source,
    register_label: body.register_label,
  }));
  keepReports(db, 'connection_drop', corrected, (episode) => (episode as Episode).id);
  // Each episode sent is answered in one of the two lists.
  return {
    ok: true,
    accepted: taken.map(({ id }) => id),
    rejected: episodes.filter((episode) => !taken.includes(episode)).map(({ id }) => id),
  };
}

export const frame: Routes = {
  'GET /api/health': () => ({ ok: true }),
  ...forCashiers({
    'GET /api/pos/static-version': ({ pages, settings }) => ({
      ...pageVersions(pages, settings),
      flags: settings.flags,
    }),
    'GET /api/pos/cashiers': ({ db, settings }) => ({
      success: true,
      multi_cashier_enabled: settings.multi_cashier_enabled,
      cashiers: db
        .prepare("SELECT id, name FROM people WHERE role = 'cashier' AND NOT locked ORDER BY id")
        .all(),
    }),
    'POST /api/pos/verify-admin-pin': asOnce(verifyAdminPin),
    'POST /api/pos-connectivity': connectionDrops,
    'POST /api/pos-debug-event': ({ db, session, body }) => {
      // The cashier is written after the body, so a `cashier_id` sent by the till is replaced by
      // that of the session.
      keepReports(db, 'debug_event', [{ ...body, cashier_id: session.cashier_id }], randomUUID);
      return { ok: true };
    },
    'POST /api/pos/cancel-item': ({ db, session, body }) => {
      keepReports(db, 'cancelled_item', [{ ...body, cashier_id: session.cashier_id }], randomUUID);
      return { success: true };
    },
    'POST /api/pos/price-check': asOnce(({ db, session, body }: CashierCall) => {
      keepReports(db, 'price_check', [{ ...body, cashier_id: session.cashier_id }], randomUUID);
      return { success: true };
    }),
  }),
};
