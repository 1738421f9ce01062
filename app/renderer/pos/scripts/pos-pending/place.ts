/** This page's shelf, and whether the shop can be asked. */
import { isCutOff } from '../../lib/context.ts';
import { askServer } from '../../lib/server.ts';
import { track } from '../../lib/track.ts';
import { setOnlineStatus } from '../pos-core/index.ts';
import { createShelf, type Entry } from './shelf/shelf.ts';
import type { Taken } from './shelf/take.ts';

const PROBE_TIMEOUT_MS = 3000;

export const shelf = createShelf({
  get host() {
    return window.DesktopBridge;
  },
  ask: askServer,
  track,
});

export function findEntry(id: number, isOffline: boolean): Entry | undefined {
  return pendingReceipts.find((entry) => entry.id === id && entry.is_offline === isOffline);
}

/** Acts on this computer where it must and can, else at the shop. */
export async function hereOrAtShop(
  entry: Entry,
  here: () => Promise<Taken | null>,
  atShop: () => Promise<Taken>,
): Promise<Taken> {
  if (!entry.is_offline && !isCutOff()) return atShop();
  const taken = await here();
  if (taken) return taken;
  const { status } = await askServer('/api/health', { timeoutMs: PROBE_TIMEOUT_MS });
  if (status < 200 || status > 299)
    return { error: 'Нет связи с сервером — отложка на сервере, попробуйте позже' };
  setOnlineStatus(true);
  return atShop();
}
