import type { Host, Sync } from '../host.ts';
import { errorText, type SyncResult } from '../records/result.ts';

const OFFLINE_RESULT: SyncResult = { success: false, error: 'Нет соединения с сервером' };

/** What pages may ask of the synchronisation. */
export function handleSyncRequests(
  host: Pick<Host, 'state' | 'database' | 'uploads' | 'addHandlers'>,
  sync: Sync,
): void {
  const onlyWhenOnline = (work: () => Promise<SyncResult>) => async () =>
    host.state.isOnline ? work() : OFFLINE_RESULT;

  host.addHandlers({
    'sync-products': onlyWhenOnline(sync.syncProductsFromServer),
    'smart-sync-products': onlyWhenOnline(async () =>
      (await hasProducts()) ? sync.smartSyncProducts() : sync.syncProductsFromServer(),
    ),
    'sync-stock': () => sync.syncStock(),
    'sync-quick-products': onlyWhenOnline(async () => {
      const quick = await sync.syncQuickProductsFromServer();
      // Else a new till that loses its server before the first round has no articles. The start doesn't wait.
      if (quick.success) sync.syncArticlesFromServer();
      return quick;
    }),
    'sync-shift-sales': onlyWhenOnline(sync.syncShiftSalesFromServer),
    'force-sync-all': onlyWhenOnline(forceSyncAll),
    'sync-offline-sales': onlyWhenOnline(() => {
      host.uploads.forgetRejections();
      return host.uploads.syncOfflineSales();
    }),
    'sync-debt-payments': onlyWhenOnline(() => host.uploads.syncDebtPaymentsToServer()),
  });

  /** When in doubt, the whole catalogue comes. */
  async function hasProducts(): Promise<boolean> {
    try {
      return (await host.database.getSyncInfo()).products_count > 0;
    } catch {
      return false;
    }
  }

  /** Everything that waits here goes up before a shift closes or a new version is installed. */
  async function forceSyncAll(): Promise<SyncResult> {
    try {
      // The cause of a refusal may be gone by now; the cashier does not wait an hour for the next try.
      host.uploads.forgetRejections();
      await host.uploads.uploadAll();
      if (await host.database.getPosBlockSaleWithoutStock()) {
        await clearStockMark();
        await sync.syncStock();
      } else {
        await sync.syncStockIfNeeded('force_sync_all');
      }
      return { success: true };
    } catch (error) {
      console.error('force-sync-all error:', errorText(error));
      return { success: false, error: errorText(error) };
    }
  }

  /** Without the mark the whole stock list comes; with it, a delta does as well. */
  async function clearStockMark(): Promise<void> {
    try {
      await host.database.setStockLastSyncedAt('');
    } catch (error) {
      console.error('Отметка остатков не сброшена:', errorText(error));
    }
  }
}
