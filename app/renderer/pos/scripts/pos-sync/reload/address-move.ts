/** A till whose server's address was retired moves to the successor by itself, once that has answered for its shop. */
import { errorText } from '../../../../../records/result.ts';
import { DOMAIN_MIGRATION } from '../../../../../records/servers.ts';
import { hasLeaveObstacle } from '../../../lib/leave-page.ts';
import { trackEvent } from '../../../lib/track-event.ts';

let _domainMigrationSettled = false;
/** In this page's life: so it has come from the retired address. */
export let hasServerMoved = false;

/** Never fails. What does not succeed is tried again at the next tick. */
export async function migrateServerDomain(): Promise<void> {
  if (_domainMigrationSettled) return;
  try {
    if (await moveToNewAddress()) _domainMigrationSettled = true;
  } catch (error) {
    console.warn('Переезд на новый домен отложен:', errorText(error));
  }
}

/** Answers whether the till is where it belongs. */
async function moveToNewAddress(): Promise<boolean> {
  const host = window.DesktopBridge;
  if (!host?.getConfig || !host.testConnection || !host.saveConnection) return false;
  const { server_url, shop_code, token, store_id } = await host.getConfig();
  const from = URL.parse(server_url)?.host;
  if (!from || !shop_code || !token) return false;
  if (!DOMAIN_MIGRATION.legacyHosts.includes(from)) return true;

  const to = DOMAIN_MIGRATION.target;
  function reportFailure(reason: string): false {
    trackEvent('pos.domain.migrate_failed', { from, to, reason: reason.slice(0, 200) });
    return false;
  }

  // A provider's stub page answers too.
  const probe = await host.testConnection(to, shop_code, token);
  if (probe?.success !== true) return reportFailure(probe?.message || 'no_response');
  // The host would put the first store in its place, and that may be another one.
  if (!store_id) return reportFailure('no_store_id');
  if (hasLeaveObstacle()) return false;
  const saved = await host.saveConnection(to, shop_code, token, store_id);
  if ((await host.getConfig()).server_url !== to) return reportFailure(saved?.error || 'not_saved');
  hasServerMoved = true;
  console.log('Адрес сервера переключён на', to);
  trackEvent('pos.domain.migrated', { from, to, store_id });
  return true;
}
