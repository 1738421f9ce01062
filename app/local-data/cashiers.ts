import type { RequestHandlers } from '../bridge/contract.ts';
import type { Host } from '../host.ts';
import { listAnswer, withErrorAnswer } from './answers.ts';
import { syncIfOnline } from './sync-if-online.ts';

/** Handles requests about the cashiers in the local database, and checks PINs without the server. */
export function cashierHandlers(
  host: Pick<Host, 'state' | 'config' | 'database' | 'sync' | 'session'>,
): RequestHandlers {
  /**
   * Returns the reason if this cashier may not sign in. While a shift is open, only its cashier may.
   * Otherwise only the cashier who last signed in online may, if there is one.
   */
  async function findSignInObstacle(cashierId: number): Promise<string | null> {
    const shift = await host.database.getLocalShift();
    const owner = shift?.owner_cashier_id || host.config.load().last_online_cashier_id;
    if (!owner || String(owner) === String(cashierId)) return null;
    return shift?.owner_cashier_id
      ? 'На этой кассе открыта смена другого кассира'
      : 'В оффлайн-режиме работать может только последний активный кассир';
  }

  return {
    'sync-cashiers': () => syncIfOnline(host, 'кассиров', () => host.sync.syncCashiersFromServer()),

    'get-cashiers-offline': () => listAnswer('cashiers', () => host.database.getCashiers()),

    'get-cashiers-count': async () => ({ count: await host.database.getCashiersCount() }),

    'verify-cashier-pin-offline': (cashierId, pin) =>
      withErrorAnswer(async () => {
        const obstacle = await findSignInObstacle(cashierId);
        if (obstacle) return { success: false, error: obstacle, obstacle };
        const answer = await host.database.verifyCashierPin(cashierId, pin);
        if (answer.success) host.session.admit(cashierId, pin);
        return answer;
      }),

    'verify-admin-pin-offline': (pin, actionType, details) =>
      withErrorAnswer(() =>
        host.database.verifyAdminPinOffline(pin, actionType, details, host.state.currentCashierId),
      ),
  };
}
