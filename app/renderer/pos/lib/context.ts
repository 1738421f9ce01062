import type { CurrentUser, StoreSettings } from '../globals.ts';

/** The program's own window, not an ordinary browser. Only there may a script move the focus. */
export function isDesktop(): boolean {
  return Boolean(window.DesktopBridge);
}

/** The shop's rules. A page without them, or one that has not read them yet, has every rule off. */
export function shopRules(): StoreSettings {
  return (typeof storeSettings === 'undefined' ? undefined : storeSettings) ?? {};
}

/** The signed-in cashier. */
export function currentCashier(): CurrentUser | undefined {
  return typeof currentUser === 'undefined' ? undefined : currentUser;
}

/** The program without its server. A browser has nothing else to ask, so it always tries. */
export function isTillOffline(): boolean {
  return isDesktop() && (!isOnline || window.isOfflineMode === true);
}
