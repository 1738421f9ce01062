import type { Host } from '../host.ts';
import type { IpcResult, SyncResult } from '../records/result.ts';

/** Passes the database's answer on. If it left rows out, the support hears of it: once, however many they are. */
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
