import type { Host } from '../host.ts';
import type { IpcResult, SyncResult } from '../records/result.ts';

/**
 * Returns the database's answer. If rows were left out, sends one telemetry event with their number, so that
 * the support knows about them.
 */
export function reportUnusableRows(
  { telemetry }: Pick<Host, 'telemetry'>,
  list: string,
  result: IpcResult & { unusable?: number },
): SyncResult {
  if (result.unusable) {
    const error = `Пропущено негодных строк: ${result.unusable}`;
    console.error(`${error} (${list})`);
    telemetry.trackDebugEvent('pos.sync.failed', { stage: `${list}_rows`, error, rows: result.unusable });
  }
  return { ...result };
}
