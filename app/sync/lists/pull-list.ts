import type { Host, ServerAnswer } from '../../host.ts';
import { errorText, type SyncResult } from '../../records/result.ts';
import { askServer, type ServerAccess } from '../../server/ask-server.ts';

export type ListsHost = ServerAccess & Pick<Host, 'database' | 'telemetry' | 'sync'>;

/** Stores a server answer; the reference bundle brings the same answers as the lists' own endpoints. */
export type StoreAnswer = (data: ServerAnswer) => Promise<SyncResult>;

/** Asks for one list and stores it. A failed pull leaves the list as it was. */
export async function pullList(
  host: ServerAccess,
  path: string,
  storeAnswer: StoreAnswer,
  failureFields: Partial<SyncResult> = {},
): Promise<SyncResult> {
  try {
    return await storeAnswer(await askServer(host, path));
  } catch (error) {
    console.error('Список не получен:', path.split('?', 1)[0], errorText(error));
    return { success: false, ...failureFields, error: errorText(error) };
  }
}
