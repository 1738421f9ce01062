import type { Host, Sync } from '../host.ts';
import { errorText, type SyncResult } from '../records/result.ts';

const OFFLINE_RESULT: SyncResult = { success: false, error: 'Нет соединения с сервером' };

/** The bridge requests by which a page starts syncs and uploads. */
export function handleSyncRequests(
  host: Pick<Host, 'state' | 'database' | 'uploads' | 'handle'>,
  sync: Sync,
): void {
  const onlyWhenOnline = (work: () => Promise<SyncResult>) => async () =>
    host.state.isOnline ? work() : OFFLINE_RESULT;

  host.handle({
    'sync-products': onlyWhenOnline(sync.syncProductsFromServer),
    'smart-sync-products': onlyWhenOnline(async () =>
      (await hasProducts()) ? sync.smartSyncProducts() : sync.syncProductsFromServer(),
    ),
    'sync-stock': () => sync.syncStock(),
    'sync-quick-products': onlyWhenOnline(async () => {
      const quick = await sync.syncQuickProductsFromServer();
      // Download the articles, too. Otherwise a new till that goes offline before its first periodic sync
      // would have none. The page does not wait for them.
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

  /** If the database can't be read, the answer is false, so that the whole catalogue is downloaded. */
  async function hasProducts(): Promise<boolean> {
    try {
      return (await host.database.getSyncInfo()).products_count > 0;
    } catch {
      return false;
    }
  }

  /**
   * Uploads all unsent records, then updates the stock if the till needs it. The page asks for this before a
   * shift closes or a new version is installed.
   */
  async function forceSyncAll(): Promise<SyncResult> {
    try {
      // Send refused records now, because the cause of the refusal may be gone. The cashier can't wait an
      // hour for the next try.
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

  /** Makes the server send the whole stock list. If this fails, the till still gets the changes. */
  async function clearStockMark(): Promise<void> {
    try {
      await host.database.setStockLastSyncedAt('');
    } catch (error) {
      console.error('Отметка остатков не сброшена:', errorText(error));
    }
  }
}
