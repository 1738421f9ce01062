import type { IpcResult } from '../../records/result.ts';
import type { Host } from '../lib/bridge.ts';
import { byId, make } from '../lib/elements.ts';
import { showStatus } from './screen.ts';

/** Turns a refused save into an error, with the host's reason. */
export function expectSaved(answer: IpcResult): void {
  if (!answer.success) throw new Error(answer.error || 'файл настроек не записан');
}

/** Saves the shop. Where records wait for the one before, only a press on their notice leaves them behind. */
export async function pairWith(
  host: Host,
  line: 'status1' | 'statusCode',
  ...shop: [serverUrl: string, shopCode: string, token: string, storeId: number]
): Promise<void> {
  const answer = await host.saveConnection(...shop);
  if (!answer.leaves_records) return expectSaved(answer);
  if (!(await isLeftBehind(line, answer.error!))) throw new Error('касса осталась в прежнем магазине');
  expectSaved(await host.saveConnection(...shop, true));
}

function isLeftBehind(line: 'status1' | 'statusCode', notice: string): Promise<boolean> {
  showStatus(line, 'error', notice);
  return new Promise((resolve) => {
    const key = (text: string, agreed: boolean) =>
      make('button', { type: 'button', className: 'btn', onclick: () => resolve(agreed) }, text);
    byId(line).append(key('Отмена', false), key('Всё равно подключить', true));
    byId(line).scrollIntoView(false);
  });
}
