import type { ServerAnswer } from '../../host.ts';
import { errorText, type SyncResult } from '../../records/result.ts';
import { askServer } from '../../server/ask-server.ts';
import { ensureStored } from '../ensure-stored.ts';
import { reportUnusableRows } from '../unusable-rows.ts';
import type { ListsHost } from './pull-list.ts';

const PATH = '/api/cashier-app/shift-sales';

/** Downloads the current shift and its sales. The till needs these sales for offline refunds. */
export function createShiftSalesSync(host: ListsHost) {
  async function syncShiftSalesFromServer(): Promise<SyncResult> {
    try {
      const registerId = host.config.load().cash_register_id;
      const cashier = host.config.getSelectedCashier();
      const query = [
        ...(cashier?.id ? [`cashier_id=${cashier.id}`] : []),
        ...(registerId ? [`register_id=${registerId}`] : []),
      ].join('&');
      const shiftBefore = (await host.database.getLocalShift())?.uid;
      const answer = await askServer(host, query ? `${PATH}?${query}` : PATH);
      // The shift was opened or closed on the till during the request, so the answer's shift is outdated.
      if ((await host.database.getLocalShift())?.uid !== shiftBefore) delete answer.shift;
      return await applyShiftSalesData(answer, registerId);
    } catch (error) {
      host.telemetry.trackSyncError('shift_sales', PATH, error);
      return { success: false, error: errorText(error) };
    }
  }

  async function applyShiftSalesData(
    data: ServerAnswer,
    deviceRegisterId: number | null,
  ): Promise<SyncResult> {
    let alignFailed = false;
    // Without a register, the server sends only this cashier's shift. Another cashier's shift may be open on
    // the till, so the local shift must not change then.
    if (data.success && deviceRegisterId && data.shift !== undefined) {
      try {
        await host.database.init();
        await ensureStored(host.database.applyServerShift(data.shift, deviceRegisterId));
      } catch (error) {
        alignFailed = true;
        console.error('Смена кассы не сверена с сервером:', errorText(error));
      }
    }
    if (!data.success || !data.sales) {
      return { success: false, error: data.error || 'Ошибка получения продаж смены' };
    }
    const result = reportUnusableRows(host, 'shift_sales', await host.database.syncShiftSales(data.sales));
    return alignFailed ? { ...result, alignFailed } : result;
  }

  return { syncShiftSalesFromServer, applyShiftSalesData };
}
