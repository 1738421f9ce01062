import {
  forgetLastSaleIfSeen,
  renderCart,
  scrollCartToSelected,
  showReceiptTotalToCustomer,
} from '../pos-cart/index.ts';
import { posFlag, showToast } from '../pos-core/index.ts';
import { saleUnderWay } from '../pos-sale/index.ts';
import { _pendingClosePaymentOnCartChange } from './cart-changed.ts';
import { closePendingModal, setParkingBusy } from './draw-list.ts';
import { loadPendingReceipts, removeEntryAndReloadList } from './load-list.ts';
import { actOnTillOrServer, findEntry, parkedStore } from './page-store.ts';
import { _resetHoldIdentity } from './parking-attempts.ts';
import type { ParkedEntry } from './shelf/parked-store.ts';
import { type RestoredReceipt, restoreFromServer, restoreFromTill } from './shelf/restore-or-delete.ts';
import { openPendingSoldWarnModal } from './sold-warning.ts';

let runningRestore: Promise<void> | undefined;

/**
 * Wait for this promise before you leave the page. The server may already have removed the receipt from its
 * list, and then only this page can still get the goods.
 */
export function restoreUnderWay(): Promise<void> | undefined {
  return runningRestore;
}

export async function restorePendingReceipt(id: number, isOffline = false, force = false): Promise<void> {
  const entry = findEntry(id, isOffline);
  if (entry) await restoreEntry(entry, force);
  else showToast('Отложка не найдена', 'error');
}

async function restoreEntry(entry: ParkedEntry, force: boolean): Promise<void> {
  if (runningRestore) return;
  if (cart.length > 0) return showToast('Сначала сохрани в отложку текущую корзину', 'warning');
  setParkingBusy(true);
  runningRestore = restoreIntoCart(entry, force).finally(() => {
    runningRestore = undefined;
    setParkingBusy(false);
  });
  await runningRestore;
}

async function restoreIntoCart(entry: ParkedEntry, force: boolean): Promise<void> {
  const { goods, sold, error } = await actOnTillOrServer(
    entry,
    () => restoreFromTill(parkedStore, entry, force),
    () => restoreFromServer(parkedStore, entry, force),
  );
  if (sold) return openPendingSoldWarnModal({ entry, sale: sold, restore: () => restoreEntry(entry, true) });
  if (!goods) {
    showToast(String(error), 'error');
    loadPendingReceipts();
    return;
  }
  // If another customer is paying, wait: the end of that sale would delete the link between the restored
  // goods and their parked receipt.
  while (saleUnderWay()) await saleUnderWay();
  const isMerged = _pendingApplyRestored(goods);
  window.terminalReceiptBack?.(entry);
  const text = `Восстановлен чек ${goods.receipt_number || 'OFFLINE'}`;
  if (isMerged) showToast(`${text} — добавлен к товарам в корзине`, 'warning');
  else showToast(text);
  closePendingModal();
  removeEntryAndReloadList(entry);
}

/** Returns true if the cart already had lines, because goods were scanned meanwhile. */
function _pendingApplyRestored({ items, receipt_number, chain_id }: RestoredReceipt): boolean {
  const kept = posFlag('pending_cart_guard') ? cart : [];
  _resetHoldIdentity();
  // The next customer may have paid meanwhile, and still needs the change.
  forgetLastSaleIfSeen();
  cart = [...kept, ...(items ?? []).map(({ selected, ...line }) => line)];
  selectedIndex = cart.length - 1;
  window._restoredPendingNumber = receipt_number || null;
  window._restoredChainId = chain_id ?? null;
  renderCart();
  showReceiptTotalToCustomer();
  scrollCartToSelected();
  _pendingClosePaymentOnCartChange();
  if (kept.length > 0) parkedStore.track('pos.pending.cart_guard', { action: 'restore', kept: kept.length });
  return kept.length > 0;
}

/** Call this whenever a receipt ends. The next receipt has no link to the parked one. */
export function resetRestoredPendingLink(): void {
  window._restoredPendingNumber = null;
  window._restoredChainId = null;
  _resetHoldIdentity();
}
