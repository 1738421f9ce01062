import type { Host } from '../host.ts';
import type { SyncResult } from '../records/result.ts';

/** Downloads a list for a page if the till is online, even if the switch `forceOffline` is on. */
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
