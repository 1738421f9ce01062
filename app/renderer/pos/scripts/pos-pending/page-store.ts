/** Connects the parked receipts of the folder `shelf/` with this page, its host and its server. */
import { isTillOffline } from '../../lib/context.ts';
import { askServer } from '../../lib/server.ts';
import { trackEvent } from '../../lib/track-event.ts';
import { setOnlineStatus } from '../pos-core/index.ts';
import { createParkedStore, type ParkedEntry } from './shelf/parked-store.ts';
import type { TakeResult } from './shelf/restore-or-delete.ts';

const PROBE_TIMEOUT_MS = 3000;

export const parkedStore = createParkedStore({
  get host() {
    return window.DesktopBridge;
  },
  ask: askServer,
  track: trackEvent,
});

export function findEntry(id: number, isOffline: boolean): ParkedEntry | undefined {
  return pendingReceipts.find((entry) => entry.id === id && entry.is_offline === isOffline);
}

/**
 * Restores or deletes a receipt: on the server if the till is online and the receipt came from the server's
 * list, otherwise in the till's own rows. If the till is offline and doesn't have the receipt, it checks
 * whether it can reach the server again.
 */
export async function actOnTillOrServer(
  entry: ParkedEntry,
  actOnTill: () => Promise<TakeResult | null>,
  actOnServer: () => Promise<TakeResult>,
): Promise<TakeResult> {
  if (!entry.is_offline && !isTillOffline()) return actOnServer();
  const taken = await actOnTill();
  if (taken) return taken;
  const { status } = await askServer('/api/health', { timeoutMs: PROBE_TIMEOUT_MS });
  if (status < 200 || status > 299)
    return { error: 'Нет связи с сервером — отложка на сервере, попробуйте позже' };
  setOnlineStatus(true);
  return actOnServer();
}
