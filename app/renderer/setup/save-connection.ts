import type { IpcResult } from '../../records/result.ts';
import type { Host } from '../lib/bridge.ts';
import { byId, makeElement } from '../lib/elements.ts';
import { showStatus } from './screen.ts';

/** Throws an error with the host's reason if the settings were not saved. */
export function throwUnlessSaved(answer: IpcResult): void {
  if (!answer.success) throw new Error(answer.error || 'файл настроек не записан');
}

/**
 * Saves the connection to a shop. If the till has unsent records of its previous shop, the user must first
 * agree to leave them behind.
 */
export async function saveShopConnection(
  host: Host,
  statusId: 'status1' | 'statusCode',
  ...shop: [serverUrl: string, shopCode: string, token: string, storeId: number]
): Promise<void> {
  const answer = await host.saveConnection(...shop);
  if (!answer.leaves_records) return throwUnlessSaved(answer);
  if (!(await confirmLeavingRecords(statusId, answer.error!)))
    throw new Error('касса осталась в прежнем магазине');
  throwUnlessSaved(await host.saveConnection(...shop, true));
}

function confirmLeavingRecords(statusId: 'status1' | 'statusCode', notice: string): Promise<boolean> {
  showStatus(statusId, 'error', notice);
  return new Promise((resolve) => {
    const choiceButton = (text: string, agreed: boolean) =>
      makeElement('button', { type: 'button', className: 'btn', onclick: () => resolve(agreed) }, text);
    byId(statusId).append(choiceButton('Отмена', false), choiceButton('Всё равно подключить', true));
    byId(statusId).scrollIntoView(false);
  });
}
