/**
 * Starts the offline page. The server writes the cashier and the shop's rules into the online page. Here this
 * script gets them from the host. It loads early, so that later scripts know that they run offline.
 */

import { listenToFullscreenKey } from '../../../lib/fullscreen-key.ts';
import { shopRules } from '../../lib/context.ts';
import { setText } from '../../lib/dom.ts';
import { disableDebtTab } from '../../lib/sale-screen-rules.ts';
import { initSellerSelector } from '../pos-core/index.ts';
import { buildCurrentUser } from './current-user.ts';
import { handleOnlineStatus, showOfflineMark } from './online-status.ts';
import { loadBankAccounts, loadRestrictions, loadRules } from './shop-data.ts';
import { initOfflineUniversalProduct } from './universal-product.ts';

let offlineModeInitialized = false;
let isCashierKnown = false;
let resolveUserReady = () => {};

Object.assign(globalThis, {
  isOfflineMode: true,
  offlineUserReady: new Promise<void>((resolve) => {
    resolveUserReady = resolve;
  }),
  currentUser: { id: 0, username: 'offline', full_name: 'Оффлайн кассир', display_name: 'Оффлайн кассир' },
} satisfies Partial<typeof globalThis>);

/**
 * Called when the page is loaded and when the bridge is ready. The first call that finds the bridge starts
 * the page.
 */
export async function initOfflineMode(): Promise<void> {
  const host = window.DesktopBridge;
  if (!host) return console.log('[offline] no desktop bridge yet');
  if (offlineModeInitialized) return;
  offlineModeInitialized = true;
  try {
    await startOfflinePage();
    console.log('Offline POS initialized:', currentUser?.id);
  } catch (error) {
    console.error('Error initializing offline mode', error);
  }
  // The check of the shift waits for `offlineUserReady`. Without a cashier it would wait forever, so one must
  // be chosen first.
  if (!isCashierKnown) host.navigateTo?.('select_cashier');
}

async function startOfflinePage(): Promise<void> {
  const host = window.DesktopBridge!;
  const chosen = await host.getSelectedCashier!();
  if (!chosen) return;
  const config = await host.getConfig!();
  const user = await buildCurrentUser(chosen, config);
  window.currentUser = user;
  isCashierKnown = true;
  resolveUserReady();
  if (config.cash_register_name) setText('posRegisterName', config.cash_register_name);
  setText('cashierName', user.display_name);
  setText('salaryCashierName', user.display_name);

  await loadRules();
  initOfflineUniversalProduct();
  if (shopRules().debt_sales_enabled === false) disableDebtTab();
  await loadRestrictions();
  await loadBankAccounts();
  if (shopRules().multi_cashier_enabled) {
    window.cashiersList = [];
    await initSellerSelector();
  }
  const version = await host.getAppVersion!();
  if (version) setText('appVersion', `v${version}`);
  setText('receiptNumber', `OFF-${String(Date.now()).slice(-6)}`);
  showOfflineMark();
  host.onOnlineStatusChanged?.(handleOnlineStatus);
}

listenToFullscreenKey();
document.addEventListener('DOMContentLoaded', initOfflineMode);
window.addEventListener('DesktopBridgeReady', initOfflineMode);
