/*
 * Small services that the till's page calls besides selling: version and cashier lookups, the
 * administrator PIN check, and reports about connection drops, debug events and price checks. The
 * reports and PIN checks go to storeReports, each under its own kind. Apart from the health probe,
 * the routes go through routesForCashiers, whose session supplies the cashier id that is recorded.
 */
import { randomUUID } from 'node:crypto';
import { type CashierCall, routesForCashiers } from '../guards.ts';
import type { Routes } from '../http.ts';
import { pageVersions } from '../page-versions.ts';
import { pinMatches } from '../pins.ts';
import { storeReports } from '../reports.ts';

const MONTH_MS = 30 * 24 * 3600_000;

/** Every check is recorded, also with a wrong PIN. */
function verifyAdminPin({ db, session, body }: CashierCall): object {
  const admins = db
    .prepare("SELECT id, name, pin_hash FROM people WHERE role = 'admin' AND NOT locked")
    .all();
  // The PIN alone identifies the administrator, as no name is sent. The first unlocked one whose
  // hash matches is taken.
  const admin = admins.find((person) => pinMatches(body.pin, String(person.pin_hash)));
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
  storeReports(db, 'admin_authorization', [attempt]);
  if (!admin) return { success: false, message: 'Неверный PIN' };
  return { success: true, admin_id: admin.id, admin_name: admin.name, authorization_id };
}

interface ConnectionDrop {
  id: string;
  started_at: number;
  ended_at: number;
}

/**
 * The times come from the till's clock, which may be wrong. `client_now` is the current time on that clock,
 * so the shop can correct them.
 */
function recordConnectionDrops({ db, body }: CashierCall): object {
  // Positive when the till's clock is ahead. If it runs 5 minutes fast, the lead is 300000 ms, and
  // a drop that ended at 12:05 on the till is stored as 12:00. A missing `client_now` gives NaN,
  // which becomes 0, so the times stay as sent.
  const clockLeadMs = Number(body.client_now) - Date.now() || 0;
  const episodes = (body.episodes ?? []) as ConnectionDrop[];
  // Episodes without an id or an end time, or that ended more than 30 days ago, are left out.
  const recentDrops = episodes.filter(
    ({ id, ended_at }) => id && ended_at - clockLeadMs > Date.now() - MONTH_MS,
  );
  // The corrected times must follow the spread, or the till's own values would win.
  const correctedDrops = recentDrops.map((episode) => ({
    ...episode,
    started_at: episode.started_at - clockLeadMs,
    ended_at: episode.ended_at - clockLeadMs,
    source: body.source,
    register_label: body.register_label,
  }));
  storeReports(db, 'connection_drop', correctedDrops, (episode) => (episode as ConnectionDrop).id);
  // `includes` compares object identity. It works because recentDrops holds the original episodes,
  // not the corrected copies.
  return {
    ok: true,
    accepted: recentDrops.map(({ id }) => id),
    rejected: episodes.filter((episode) => !recentDrops.includes(episode)).map(({ id }) => id),
  };
}

export const pageServiceRoutes: Routes = {
  'GET /api/health': () => ({ ok: true }),
  ...routesForCashiers({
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
    'POST /api/pos/verify-admin-pin': verifyAdminPin,
    'POST /api/pos-connectivity': recordConnectionDrops,
    'POST /api/pos-debug-event': ({ db, session, body }) => {
      // The session's cashier id comes after the spread, so it replaces one sent in the body.
      storeReports(db, 'debug_event', [{ ...body, cashier_id: session.cashier_id }], randomUUID);
      return { ok: true };
    },
    'POST /api/pos/price-check': ({ db, session, body }) => {
      storeReports(db, 'price_check', [{ ...body, cashier_id: session.cashier_id }], randomUUID);
      return { success: true };
    },
  }),
};
