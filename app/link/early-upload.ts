import type { Host } from '../host.ts';
import { connMonoNow } from './automaton.ts';

/** Minimum time between two early uploads. Otherwise each good probe would start one. */
const CONN_EARLY_UPLOAD_GAP_MS = 30_000;

export interface EarlyUpload {
  connEarlyUpload(): Promise<void>;
  isBusy(): boolean;
  /** Ends the waiting time after the last upload, so that the next good probe can start another upload. */
  allowNextUpload(): void;
}

/** Uploads unsent sales and refunds after a good probe, while the till is still offline. */
export function createEarlyUpload(host: Pick<Host, 'state' | 'database' | 'uploads'>): EarlyUpload {
  let connEarlyUploadBusy = false;
  let connEarlyUploadLastMono = Number.NEGATIVE_INFINITY;

  async function connEarlyUpload(): Promise<void> {
    const { syncInProgress, backgroundSyncInProgress, forceOffline } = host.state;
    if (connEarlyUploadBusy || syncInProgress || backgroundSyncInProgress || forceOffline) return;
    const now = connMonoNow();
    if (now - connEarlyUploadLastMono < CONN_EARLY_UPLOAD_GAP_MS) return;
    connEarlyUploadLastMono = now;
    connEarlyUploadBusy = true;
    try {
      const sales = await host.uploads.getSendableUnsyncedSalesCount();
      const refunds = await host.database.getUnsyncedRefunds();
      if (sales > 0) {
        console.log(`[conn] первая удачная проба — отправляем чеки (${sales}), точка ещё красная`);
        await host.uploads.syncOfflineSales();
      }
      if (refunds.length > 0) await host.uploads.syncOfflineRefunds();
    } catch (error) {
      console.error('Ошибка ранней отправки чеков:', error);
    } finally {
      connEarlyUploadBusy = false;
    }
  }

  return {
    connEarlyUpload,
    isBusy: () => connEarlyUploadBusy,
    allowNextUpload: () => {
      connEarlyUploadLastMono = Number.NEGATIVE_INFINITY;
    },
  };
}
