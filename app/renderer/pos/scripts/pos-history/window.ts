import { isDesktop } from '../../lib/context.ts';
import { findById, setShown } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { focusSearchInput } from '../pos-core/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { cancelDetailsLoad, hideDetails } from './card/open-details.ts';
import { _historyUpdateDateUI } from './date-bar.ts';
import { updateHistoryPagination, updateHistorySummary } from './list-footer.ts';
import { loadSalesHistory } from './load-list.ts';
import { setListContent } from './sale-list.ts';
import { endSearchInput, findReceipt, setSearchText } from './search.ts';

defineWindow('historyModal', { close: closeHistoryModal, scan: findReceipt, serial: findReceipt });

// The details of a chosen receipt need the space of the on-screen keyboard, so it is closed.
findById('historyList')?.addEventListener('click', ({ target }) => {
  if (target instanceof Element && target.closest('.history-row')) endSearchInput();
});

export async function showHistoryModal(): Promise<void> {
  if (!findById('historyModal')) return;
  historyCurrentPage = 1;
  historySelectedDate = null;
  historySearchQuery = '';
  _historyUpdateDateUI();
  setSearchText('');
  showDateAndSearchBars();
  // Remove the old rows before the window opens. Otherwise the browser would lay them out for nothing.
  setListContent();
  dropFocus();
  setWindowOpen('historyModal');
  await loadSalesHistory(1);
}

export function closeHistoryModal(): void {
  endSearchInput();
  cancelDetailsLoad();
  dropFocus();
  setWindowOpen('historyModal', false);
  focusSearchInput();
}

export function hideHistoryDetails(): void {
  hideDetails();
  currentDebtPaymentData = null;
  showDateAndSearchBars();
  updateHistoryPagination();
  updateHistorySummary();
}

function showDateAndSearchBars(): void {
  // Other days can be loaded only from the server.
  setShown('historyDateBar', !isDesktop() || isOnline);
  setShown('historySearchBar', true);
}
