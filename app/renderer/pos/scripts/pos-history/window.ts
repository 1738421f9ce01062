import { isDesktop } from '../../lib/context.ts';
import { find, setShown } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { showWindow } from '../../lib/windows.ts';
import { focusSearchInput } from '../pos-core/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { forgetChoice, putCardAway } from './card/open.ts';
import { _historyUpdateDateUI } from './dates.ts';
import { showInList } from './list.ts';
import { loadSalesHistory } from './load.ts';
import { updateHistoryPagination, updateHistorySummary } from './pager.ts';
import { findReceipt, leaveSearch, setSearchText } from './search.ts';

defineWindow('historyModal', { close: closeHistoryModal, scan: findReceipt, serial: findReceipt });

// A chosen receipt needs the room of the on-screen keyboard.
find('historyList')?.addEventListener('click', ({ target }) => {
  if (target instanceof Element && target.closest('.history-row')) leaveSearch();
});

export async function showHistoryModal(): Promise<void> {
  if (!find('historyModal')) return;
  historyCurrentPage = 1;
  historySelectedDate = null;
  historySearchQuery = '';
  _historyUpdateDateUI();
  setSearchText('');
  showBars();
  // The last opening's rows would be laid out once more, only to be replaced.
  showInList();
  dropFocus();
  showWindow('historyModal');
  await loadSalesHistory(1);
}

export function closeHistoryModal(): void {
  leaveSearch();
  forgetChoice();
  dropFocus();
  showWindow('historyModal', false);
  focusSearchInput();
}

export function hideHistoryDetails(): void {
  putCardAway();
  currentDebtPaymentData = null;
  showBars();
  updateHistoryPagination();
  updateHistorySummary();
}

function showBars(): void {
  // Only the server knows other days.
  setShown('historyDateBar', !isDesktop() || isOnline);
  setShown('historySearchBar', true);
}
