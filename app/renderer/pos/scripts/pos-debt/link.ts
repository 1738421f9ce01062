import { isCutOff, isDesktop } from '../../lib/context.ts';
import { _isLocalShiftMode } from '../pos-shifts/index.ts';

/** Money is then written down on this computer: the server is away, or does not know the shift. */
export function keepsOnTill(): boolean {
  return isCutOff() || (isDesktop() && _isLocalShiftMode());
}

export function reachesServer(): boolean {
  return isOnline && !keepsOnTill();
}

/** The server has changed a debt: should the link go now, the till's own list must not ask for it again. */
export function refreshOwnList(): void {
  window.DesktopBridge?.syncCustomers?.().catch((error) => console.error('[debt] list not renewed:', error));
}
