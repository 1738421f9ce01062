import { randomInt } from 'node:crypto';
import type { DatabaseSync } from 'node:sqlite';
import { checkShopToken, routesForTills } from '../guards.ts';
import { type Call, jsonAnswer, type Routes } from '../http.ts';
import { pageVersions } from '../page-versions.ts';
import { readSettings } from '../settings.ts';

/** The code that pairs a till with this register. When a code was used, the register gets a new one. */
export function findOrCreatePairingCode(db: DatabaseSync, registerId: number): string {
  const selectUnusedCode = db.prepare(
    'SELECT code FROM pairing_codes WHERE register_id = ? AND used_at IS NULL',
  );
  const code = selectUnusedCode.get(registerId)?.code as string | undefined;
  if (code) return code;
  const newCode = String(randomInt(1_000_000)).padStart(6, '0');
  // A code is never used twice. Otherwise a code on an old note could pair a till.
  db.prepare('INSERT OR IGNORE INTO pairing_codes (code, register_id) VALUES (?, ?)').run(
    newCode,
    registerId,
  );
  return findOrCreatePairingCode(db, registerId);
}

/**
 * The till's pairing page does not come from this server, so the answer must allow requests from
 * other origins.
 */
function pairTill({ db, body, origin }: Call): object {
  const codeRow = db
    .prepare(
      `SELECT registers.id, registers.name, used_at FROM pairing_codes
       JOIN registers ON registers.id = register_id WHERE code = ?`,
    )
    .get(String(body.code)) as { id: number; name: string; used_at: string | null } | undefined;
  const corsHeaders = { 'access-control-allow-origin': '*' };
  if (!codeRow || codeRow.used_at) {
    const error = codeRow
      ? 'Код уже использован. Возьмите новый код в кабинете.'
      : 'Неверный код подключения';
    return jsonAnswer({ success: false, error }, 404, corsHeaders);
  }
  db.prepare('UPDATE pairing_codes SET used_at = ? WHERE code = ?').run(new Date().toISOString(), body.code);
  const { shop_code, token, store_id, shop_name } = readSettings(db);
  const cash_register = { id: codeRow.id, name: codeRow.name };
  return jsonAnswer(
    { success: true, server_url: origin, shop_code, token, store_id, shop_name, cash_register },
    200,
    corsHeaders,
  );
}

/** Every successful probe returns these settings, so a change in the shop reaches the till within seconds. */
const probeSettings = [
  'store_id',
  'ofd_provider',
  'webkassa_enabled',
  'rekassa_enabled',
  'ofd_fiscal_mode',
  'pos_rounding_mode',
  'debt_sales_enabled',
  'pos_quick_weighted_separate_lines',
  'pos_ask_weight_on_add',
  'pos_liter_quick_qty',
  'multi_cashier_enabled',
  'pos_require_admin_for_actions',
  'universal_product_enabled',
  'universal_product_id',
  'pos_block_sale_without_stock',
  'loyalty',
  'conn',
  'sync',
] as const;

function recordAndAnswerProbe({ db, body, pages }: Call): object {
  const settings = readSettings(db);
  checkShopToken(settings, body.shop_code, body.token);
  if (body.cash_register_id) {
    db.prepare('UPDATE registers SET app_version = ?, seen_at = ? WHERE id = ?').run(
      String(body.app_version ?? ''),
      new Date().toISOString(),
      Number(body.cash_register_id),
    );
  }
  return {
    success: true,
    message: 'Подключение установлено',
    shop_name: settings.shop_name,
    pos_sig: pageVersions(pages, settings).sig,
    ...Object.fromEntries(probeSettings.map((name) => [name, settings[name]])),
    ...(settings.server_url && { server_url: settings.server_url }),
  };
}

export const pairingRoutes: Routes = {
  'POST /api/cashier-app/pair': pairTill,
  'POST /api/cashier-app/connect': recordAndAnswerProbe,
  ...routesForTills({
    'GET /api/cashier-app/cash-registers': ({ db }) => ({
      success: true,
      registers: db.prepare('SELECT id, name FROM registers ORDER BY id').all(),
    }),
  }),
};
