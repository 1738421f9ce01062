import { isDesktop, isTillOffline } from '../../lib/context.ts';
import { _isLocalShiftMode } from '../pos-shifts/index.ts';

/** Money is then written down on this computer: the server is away, or does not know the shift. */
export function needsLocalSave(): boolean {
  return isTillOffline() || (isDesktop() && _isLocalShiftMode());
}

export function isServerReachable(): boolean {
  return isOnline && !needsLocalSave();
}

/** The server has changed a debt: should the link go now, the till's own list must not ask for it again. */
export function syncLocalCustomers(): void {
  window.DesktopBridge?.syncCustomers?.().catch((error) => console.error('[debt] list not renewed:', error));
}
