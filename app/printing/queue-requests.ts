import type { Host } from '../host.ts';
import type { PrintHelper } from './print-helper.ts';

const NO_HELPER_TEXT = 'Помощник печати не найден';
/** Younger jobs are not deleted, because they may be the receipt that is being printed. */
const PURGE_AGE_SEC = 20;

/** The bridge requests by which the printer window lists the print queues and deletes old jobs. */
export function addQueueRequests(host: Pick<Host, 'telemetry' | 'handle'>, helper: PrintHelper): void {
  host.handle({
    'printer:census': async (opts) => {
      if (!helper.available()) {
        const error = process.platform === 'win32' ? NO_HELPER_TEXT : 'Только в Windows';
        return { success: false, error, helper: helper.getStatus() };
      }
      const listed = await (opts?.ids ? helper.list(15_000, { ids: true }) : helper.list(10_000));
      return { ...listed, helper: helper.getStatus() };
    },

    'printer:purge': async (opts) => {
      if (!helper.available()) return { success: false, error: NO_HELPER_TEXT };
      const printer = String(opts?.printerName ?? '');
      const result = await helper.purge(printer, PURGE_AGE_SEC);
      if (!result.success) {
        host.telemetry.trackDebugEvent('pos.print.result', {
          kind: 'purge',
          success: false,
          reason: result.error?.slice(0, 120),
          printer: printer.slice(0, 60),
          deleted: result.deleted,
          failed: result.failed,
        });
      }
      return result;
    },
  });
}
