import { forgetLastSale, renderCart, scrollCartToSelected, showReceiptTotal } from '../pos-cart/index.ts';
import { posFlag, showToast } from '../pos-core/index.ts';
import { saleUnderWay } from '../pos-sale/index.ts';
import { _resetHoldIdentity } from './attempts.ts';
import { closePendingModal, showWaiting } from './draw.ts';
import { _pendingClosePaymentOnCartChange } from './late.ts';
import { dropEntry, loadPendingReceipts } from './load.ts';
import { findEntry, hereOrAtShop, shelf } from './place.ts';
import type { Entry } from './shelf/shelf.ts';
import { type Goods, restore, restoreHere } from './shelf/take.ts';
import { openPendingSoldWarnModal } from './sold-warning.ts';

let restoring: Promise<void> | undefined;

/** Wait for it before leaving the page: the shop may have given the receipt away, and nobody else has it then. */
export function restoreUnderWay(): Promise<void> | undefined {
  return restoring;
}

export async function restorePendingReceipt(id: number, isOffline = false, force = false): Promise<void> {
  const entry = findEntry(id, isOffline);
  if (entry) await restoreEntry(entry, force);
  else showToast('Отложка не найдена', 'error');
}

async function restoreEntry(entry: Entry, force: boolean): Promise<void> {
  if (restoring) return;
  if (cart.length > 0) return showToast('Сначала сохрани в отложку текущую корзину', 'warning');
  showWaiting(true);
  restoring = take(entry, force).finally(() => {
    restoring = undefined;
    showWaiting(false);
  });
  await restoring;
}

async function take(entry: Entry, force: boolean): Promise<void> {
  const { goods, sold, error } = await hereOrAtShop(
    entry,
    () => restoreHere(shelf, entry, force),
    () => restore(shelf, entry, force),
  );
  if (sold) return openPendingSoldWarnModal({ entry, sale: sold, restore: () => restoreEntry(entry, true) });
  if (!goods) {
    showToast(String(error), 'error');
    loadPendingReceipts();
    return;
  }
  // Another customer is paying: the end of his receipt would cut the link of this one.
  while (saleUnderWay()) await saleUnderWay();
  const isMerged = _pendingApplyRestored(goods);
  window.terminalReceiptBack?.(entry);
  const text = `Восстановлен чек ${goods.receipt_number || 'OFFLINE'}`;
  if (isMerged) showToast(`${text} — добавлен к товарам в корзине`, 'warning');
  else showToast(text);
  closePendingModal();
  dropEntry(entry);
}

/** True when the goods have joined lines that were scanned meanwhile. */
function _pendingApplyRestored({ items, receipt_number, chain_id }: Goods): boolean {
  const kept = posFlag('pending_cart_guard') ? cart : [];
  _resetHoldIdentity();
  forgetLastSale();
  cart = [...kept, ...(items ?? []).map(({ selected, ...line }) => line)];
  selectedIndex = cart.length - 1;
  window._restoredPendingNumber = receipt_number || null;
  window._restoredChainId = chain_id ?? null;
  renderCart();
  showReceiptTotal();
  scrollCartToSelected();
  _pendingClosePaymentOnCartChange();
  if (kept.length > 0) shelf.track('pos.pending.cart_guard', { action: 'restore', kept: kept.length });
  return kept.length > 0;
}

/** With every end of a receipt. */
export function resetRestoredPendingLink(): void {
  window._restoredPendingNumber = null;
  window._restoredChainId = null;
  _resetHoldIdentity();
}
