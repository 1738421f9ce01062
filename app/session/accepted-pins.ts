import type { Host } from '../host.ts';
import { errorText, type IpcResult } from '../records/result.ts';
import { countAsShopWork } from '../sync/shop-work.ts';

/**
 * Returns the function to call when the server has accepted a PIN. The till can then check this PIN without
 * the server, whatever form the server's hashes have.
 */
export function createPinKeeper(host: Pick<Host, 'state' | 'database' | 'sync'>) {
  // While this work is counted, the till can't change to another shop. Otherwise the PIN could be stored for
  // a person of the other shop.
  return countAsShopWork(host.state, {
    async keepAcceptedPin(kind: 'cashier' | 'admin', id: number, pin: string): Promise<IpcResult> {
      try {
        const { isNew } = await host.database.keepAcceptedPin(kind, id, pin);
        if (!isNew) return { success: true };
        // The PIN has perhaps just been changed. The server's new hash must be here before the PIN is kept,
        // because a PIN is forgotten when the hash changes.
        await host.sync.syncCashiersFromServer();
        return await host.database.keepAcceptedPin(kind, id, pin);
      } catch (error) {
        const text = errorText(error);
        console.error('PIN не сохранён для работы без сервера:', text);
        return { success: false, error: text };
      }
    },
  }).keepAcceptedPin;
}
