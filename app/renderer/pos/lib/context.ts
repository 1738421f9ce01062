import type { CurrentUser, StoreSettings } from '../globals.ts';

/** True in the till's main window, false in an ordinary browser. */
export function isDesktop(): boolean {
  return Boolean(window.DesktopBridge);
}

/** The shop's rules. If the page has none, or has not read them yet, every rule is off. */
export function shopRules(): StoreSettings {
  return (typeof storeSettings === 'undefined' ? undefined : storeSettings) ?? {};
}

/** The signed-in cashier. */
export function currentCashier(): CurrentUser | undefined {
  return typeof currentUser === 'undefined' ? undefined : currentUser;
}

/**
 * True if the till works without the server. Always false in a browser, which has no host and can only ask
 * the server.
 */
export function isTillOffline(): boolean {
  return isDesktop() && (!isOnline || window.isOfflineMode === true);
}
