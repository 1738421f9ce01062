/*
 * Opens and closes the window with the two sync tiles. On the desktop, opening also shows both
 * tiles, fills in their texts and starts the timer that keeps the age of the product list current.
 * Closing stops that timer.
 */
import { isDesktop } from '../../lib/context.ts';
import { setShown } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { defineWindow } from '../pos-keys/index.ts';
import {
  startSyncProductsTimer,
  stopSyncProductsTimer,
  updateSyncProductsTime,
  updateSyncSalesBadge,
} from './panels/tiles.ts';

defineWindow('extraFunctionsModal', { close: closeExtraFunctionsModal, closesOnOutsideTouch: true });

export function openExtraFunctionsModal(): void {
  setWindowOpen('extraFunctionsModal');
  if (!isDesktop()) return;
  setShown('syncSalesBtn', true);
  setShown('syncProductsBtn', true);
  updateSyncSalesBadge();
  updateSyncProductsTime();
  // The timer first fires only after a full interval, so the texts are filled in directly before
  // it.
  startSyncProductsTimer();
}

export function closeExtraFunctionsModal(): void {
  dropFocus();
  setWindowOpen('extraFunctionsModal', false);
  stopSyncProductsTimer();
}
