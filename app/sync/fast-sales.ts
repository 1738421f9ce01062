import type { Host, Sync } from '../host.ts';
import { pause } from '../pause.ts';
import { errorText } from '../records/result.ts';

const START_DELAY_MS = 60_000;
const UPLOAD_INTERVAL_MS = 2_000;

/**
 * Sends the sales that the background sync has left in the queue after an outage. Starts after a minute, then
 * sends every two seconds until no more sales can be sent.
 */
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
    // Another call may have started an interval during the pause. Only one may run.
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
      // If the server has booked no sale, stop here. The next upload follows within half a minute (see
      // `schedule.ts`).
      if (!synced && !host.state.syncInProgress) stopFastSalesSync();
      return;
    }
    // Runs can overlap if the server is slow, and two of them may find the queue empty. Only the first one
    // informs the page.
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
