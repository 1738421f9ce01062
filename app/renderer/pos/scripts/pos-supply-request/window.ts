import { closeShownKeyboard } from '../../lib/fields.ts';
import { dropFocus } from '../../lib/focus.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { focusSearchInput, showToast } from '../pos-core/index.ts';
import { openDeliveryConfirm } from '../pos-delivery/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { loadDrafts, showDraftsOrNewRequest } from './drafts.ts';
import { filterGoodsByScan } from './goods.ts';
import { _resetWizardState } from './start-wizard.ts';
import { state } from './state.ts';
import { loadSuppliers } from './supplier-step.ts';
import { showRequestView } from './wizard-frame.ts';

// Escape must not close the window, because the chosen goods would be lost. Scans must not go to the receipt.
defineWindow('supplyRequestModal', { keys: 'own', scan: filterGoodsByScan, serial: filterGoodsByScan });

export async function openSupplyRequestModal(): Promise<void> {
  if (window.isOnline === false) return showToast('Создание заявок доступно только в онлайн-режиме', 'error');
  window.closeExtraFunctionsModal?.();
  const isCurrent = _resetWizardState();
  showRequestView('waiting');
  setWindowOpen('supplyRequestModal');
  const drafts = await loadDrafts();
  if (!isCurrent()) return;
  showDraftsOrNewRequest(drafts);
  await loadSuppliers();
}

/** Asks before a request with goods is closed, because the next opening begins with an empty one. */
export function csrAskToClose(): void {
  if (state.cart.size === 0) closeSupplyRequestModal();
  else
    openDeliveryConfirm({
      title: 'Закрыть без сохранения?',
      text: `В заявке ${state.cart.size} поз.`,
      okLabel: 'Закрыть',
      okStyle: 'btn-danger',
      action: closeSupplyRequestModal,
    });
}

export function closeSupplyRequestModal(): void {
  closeShownKeyboard();
  dropFocus();
  setWindowOpen('supplyRequestModal', false);
  focusSearchInput();
}
