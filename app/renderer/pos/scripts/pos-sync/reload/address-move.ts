/**
 * Changes the server's address if the old one is no longer used. The server must first answer at the new
 * address, and know this till's shop.
 */
import { errorText } from '../../../../../records/result.ts';
import { DOMAIN_MIGRATION } from '../../../../../records/servers.ts';
import { hasLeaveObstacle } from '../../../lib/leave-page.ts';
import { trackEvent } from '../../../lib/track-event.ts';

let _domainMigrationSettled = false;
/** True if the server's address has changed while this page is open. A reload would use the old address. */
export let hasServerMoved = false;

/** Never rejects. After a failure, the page's next check calls it again. */
export async function migrateServerDomain(): Promise<void> {
  if (_domainMigrationSettled) return;
  try {
    if (await moveToNewAddress()) _domainMigrationSettled = true;
  } catch (error) {
    console.warn('Переезд на новый домен отложен:', errorText(error));
  }
}

/** Returns true if the till uses the right address now. */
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

  // Check that the server knows the shop. A provider's placeholder page would answer, too.
  const probe = await host.testConnection(to, shop_code, token);
  if (probe?.success !== true) return reportFailure(probe?.message || 'no_response');
  // Without an id the host would save store 1, which may be another store.
  if (!store_id) return reportFailure('no_store_id');
  if (hasLeaveObstacle()) return false;
  const saved = await host.saveConnection(to, shop_code, token, store_id);
  if ((await host.getConfig()).server_url !== to) return reportFailure(saved?.error || 'not_saved');
  hasServerMoved = true;
  console.log('Адрес сервера переключён на', to);
  trackEvent('pos.domain.migrated', { from, to, store_id });
  return true;
}
