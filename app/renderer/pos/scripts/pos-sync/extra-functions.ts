import { isDesktop } from '../../lib/context.ts';
import { setShown } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { take } from '../../lib/keys.ts';
import { showWindow } from '../../lib/windows.ts';
import { defineWindow, isSecondTouch } from '../pos-keys/index.ts';
import {
  startSyncProductsTimer,
  stopSyncProductsTimer,
  updateSyncProductsTime,
  updateSyncSalesBadge,
} from './panels/tiles.ts';

defineWindow('extraFunctionsModal', { close: closeExtraFunctionsModal, closesBeside: true });

/** The tiles open under the finger: the second half of a double touch on the key would choose one. */
function spareTiles(click: MouseEvent): void {
  if (isSecondTouch(click) && (click.target as Element).closest('#extraFunctionsModal .card')) take(click);
}
document.addEventListener('click', spareTiles, { capture: true });

export function openExtraFunctionsModal(): void {
  showWindow('extraFunctionsModal');
  if (!isDesktop()) return;
  setShown('syncSalesBtn', true);
  setShown('syncProductsBtn', true);
  updateSyncSalesBadge();
  updateSyncProductsTime();
  startSyncProductsTimer();
}

export function closeExtraFunctionsModal(): void {
  dropFocus();
  showWindow('extraFunctionsModal', false);
  stopSyncProductsTimer();
}
