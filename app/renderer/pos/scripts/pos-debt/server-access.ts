import { isDesktop, isTillOffline } from '../../lib/context.ts';
import { _isLocalShiftMode } from '../pos-shifts/index.ts';

/** True when repayments must be stored on the till: the server can't be reached or doesn't know the shift. */
export function needsLocalSave(): boolean {
  return isTillOffline() || (isDesktop() && _isLocalShiftMode());
}

export function isServerReachable(): boolean {
  return isOnline && !needsLocalSave();
}

/**
 * Call this after the server has changed a debt. It loads the new debts into the local database. Otherwise
 * the till would ask for the same money again if the connection broke now.
 */
export function syncLocalCustomers(): void {
  window.DesktopBridge?.syncCustomers?.().catch((error) => console.error('[debt] list not renewed:', error));
}
