import type { Host, Sync } from '../host.ts';
import { pause } from '../pause.ts';
import { errorText } from '../records/result.ts';

const START_DELAY_MS = 60_000;
const UPLOAD_INTERVAL_MS = 2_000;

/** After an outage: sales that a background run left in the queue go up as soon as the server takes them. */
export function createFastSalesSync(
  host: Pick<Host, 'state' | 'database' | 'uploads' | 'window'>,
): Pick<Sync, 'startFastSalesSync' | 'stopFastSalesSync'> {
  let fastSyncInterval: NodeJS.Timeout | null = null;

  async function startFastSalesSync(): Promise<void> {
    stopFastSalesSync();
    await pause(START_DELAY_MS);
    if (!host.state.isOnline) {
      console.log('Соединение потеряно, отмена ускоренной синхронизации');
      return;
    }
    // Another start may have waited out its minute in the meantime.
    stopFastSalesSync();
    fastSyncInterval = setInterval(async () => {
      try {
        await uploadOrStop();
      } catch (error) {
        console.error('Ошибка тика ускоренной синхронизации:', errorText(error));
      }
    }, UPLOAD_INTERVAL_MS);
  }

  async function uploadOrStop(): Promise<void> {
    if (!host.state.isOnline) {
      stopFastSalesSync();
      return;
    }
    if ((await host.uploads.getSendableUnsyncedSalesCount()) > 0) {
      const { synced } = await host.uploads.syncOfflineSales();
      // A server that takes none has time until the next half-minute run.
      if (!synced && !host.state.syncInProgress) stopFastSalesSync();
      return;
    }
    // The tick before this one may have been slow to find the queue empty, too.
    if (!fastSyncInterval) return;
    stopFastSalesSync();
    if ((await host.database.getUnsyncedCount()) === 0) {
      host.window.push('sync-complete', { message: 'Все оффлайн-продажи синхронизированы' });
    }
  }

  function stopFastSalesSync(): void {
    if (fastSyncInterval) clearInterval(fastSyncInterval);
    fastSyncInterval = null;
  }

  return { startFastSalesSync, stopFastSalesSync };
}
