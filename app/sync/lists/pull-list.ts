import type { Host, ServerAnswer } from '../../host.ts';
import { errorText, type SyncResult } from '../../records/result.ts';
import { askServer, type ServerAccess } from '../../server/ask-server.ts';

export type ListsHost = ServerAccess & Pick<Host, 'database' | 'telemetry' | 'sync'>;

/**
 * Stores the server's answer with one list. The answer can come from the list's own request or from the
 * reference bundle.
 */
export type StoreAnswer = (data: ServerAnswer) => Promise<SyncResult>;

/** Downloads one list and stores it. If this fails, the old list stays. */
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
