/**
 * Parked receipts. A parked receipt is either on the list or in one cart. It ends only when it is sold, or
 * when the cashier deletes it. It comes back to the cart without its discounts and its member.
 */
import { dropFocus } from '../../lib/focus.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { closePendingModal, pendingGoPage } from './draw-list.ts';
import { loadPendingReceipts } from './load-list.ts';
import { DEFAULT_MAX_PARKED } from './shelf/list.ts';

Object.assign(globalThis, {
  pendingReceipts: [],
  pendingMax: DEFAULT_MAX_PARKED,
  _restoredPendingNumber: null,
  _restoredChainId: null,
} satisfies Partial<typeof globalThis>);

defineWindow('pendingModal', { close: closePendingModal });

export async function openPendingModal(): Promise<void> {
  dropFocus();
  setWindowOpen('pendingModal');
  pendingGoPage(1);
  await loadPendingReceipts();
}

export {
  _doDeletePendingReceipt,
  closePendDeleteModal,
  deletePendingReceipt,
  pendDeleteConfirm,
} from './delete.ts';
export {
  closePendingModal,
  pendingGoPage,
  updatePendingBadge,
  updatePendingModalState,
} from './draw-list.ts';
export { loadPendingReceipts, loadPendingReceiptsOffline } from './load-list.ts';
export { hasParkedAndNewGoods, holdCurrentReceipt } from './park-receipt.ts';
export {
  adoptHolds,
  takeBackHoldsOf,
  unansweredHoldsOf,
  warnOfRestoredElsewhere,
} from './parking-attempts.ts';
export { resetRestoredPendingLink, restorePendingReceipt, restoreUnderWay } from './restore.ts';
export {
  pendingSoldWarnCancel,
  pendingSoldWarnDelete,
  pendingSoldWarnRestoreAnyway,
} from './sold-warning.ts';
export { flushPendingTombstones, initPendingReceipts, syncOfflinePendingReceipts } from './sync.ts';
