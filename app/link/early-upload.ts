import type { Host } from '../host.ts';
import { connMonoNow } from './automaton.ts';

/** Without it, a hold would send a request with every fast probe. */
const CONN_EARLY_UPLOAD_GAP_MS = 30_000;

export interface EarlyUpload {
  connEarlyUpload(): Promise<void>;
  isBusy(): boolean;
  /** The next good probe may upload at once. */
  allowNextUpload(): void;
}

/** Sends queued sales and refunds while the till still waits for its link to prove stable. */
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
