import type { RequestHandlers } from '../bridge/contract.ts';
import type { Host } from '../host.ts';
import { errorText } from '../records/result.ts';

/**
 * Handles requests for the local shift. It is kept in the local database. So after a restart without the
 * server, the till still knows whose shift is open, and lets only this cashier sign in.
 */
export function localShiftHandlers(host: Pick<Host, 'state' | 'config' | 'database'>): RequestHandlers {
  async function runOnDatabase<Answer>(request: string, work: () => Promise<Answer>) {
    try {
      await host.database.init();
      return await work();
    } catch (error) {
      console.error(`${request}:`, errorText(error));
      return { success: false, error: errorText(error) };
    }
  }

  return {
    async 'get-local-shift'() {
      const answer = await runOnDatabase('get-local-shift', async () => ({
        success: true,
        shift: await host.database.getLocalShift(),
      }));
      return { shift: null, ...answer };
    },

    'open-local-shift': (payload) =>
      runOnDatabase('open-local-shift', () => {
        const chosen = host.config.getSelectedCashier();
        const shift = {
          cashier_id: payload?.cashier_id || chosen?.id || host.state.currentCashierId,
          cashier_name: payload?.cashier_name || chosen?.display_name || chosen?.name || '',
          // Sales are recorded for the shift's register, so prefer the register of this till.
          cash_register_id: host.config.load().cash_register_id || payload?.cash_register_id || null,
          opened_at: payload?.opened_at || null,
        };
        if (!payload?.server_shift_id) return host.database.openLocalShift(shift);
        // Replace the local shift: without the server, only the cashier of the stored shift can sign in.
        const serverShift = { id: payload.server_shift_id, ...shift };
        return host.database.applyServerShift(serverShift, shift.cash_register_id);
      }),

    'close-local-shift': () => runOnDatabase('close-local-shift', () => host.database.closeLocalShift()),
  };
}
