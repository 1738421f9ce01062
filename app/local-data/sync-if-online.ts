import type { Host } from '../host.ts';
import type { SyncResult } from '../records/result.ts';

/** A list that a page asks the server for at once. Goes by the real link, not by the forced-offline view. */
export async function syncIfOnline(
  host: Pick<Host, 'state'>,
  listName: string,
  download: () => Promise<SyncResult>,
): Promise<SyncResult> {
  if (!host.state.isOnline) {
    console.log(`Синхронизация ${listName} пропущена: нет связи`);
    return { success: false, count: 0, error: 'Нет соединения с сервером' };
  }
  const result = await download();
  console.log(`Синхронизация ${listName}:`, result.success ? `получено ${result.count}` : result.error);
  return result;
}
