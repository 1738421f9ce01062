/** Draws the parked receipts: their number on the tab in the header, and their cards in the window. */
import { formatTenge } from '../../lib/amounts.ts';
import { findById, setShown, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { pagerButtons } from '../../lib/pager.ts';
import { isWindowOpen, setWindowOpen } from '../../lib/windows.ts';
import { getCartTotal } from '../pos-cart/index.ts';
import { focusSearchInput } from '../pos-core/index.ts';
import { drawParkedCard } from './card.ts';

/** Together with the button "Отложить чек" the cards fill two rows of six. */
const CARDS_ON_PAGE = 11;

let pendingPage = 1;
/**
 * The cards on the screen, as JSON. Cards are drawn again only after a change: a new card would lose the
 * touch that has begun on the old one.
 */
let drawnContent = '';

export const isParkingFull = () => pendingReceipts.length >= pendingMax;

export function drawParkedList(isUnknown = false): void {
  updatePendingBadge();
  renderPendingReceipts(findById('pendingList'));
  setShown('pendingLoadError', isUnknown);
  if (isUnknown) setShown('pendingEmptyNote', false);
  updatePendingModalState();
}

export function updatePendingBadge(): void {
  setText('pendingBadge', pendingReceipts.length);
  setShown('pendingBadge', pendingReceipts.length > 0);
}

function renderPendingReceipts(grid: HTMLElement | null): void {
  if (!grid) return;
  const pages = Math.max(1, Math.ceil(pendingReceipts.length / CARDS_ON_PAGE));
  pendingPage = Math.min(Math.max(1, pendingPage), pages);
  const entries = pendingReceipts.slice((pendingPage - 1) * CARDS_ON_PAGE, pendingPage * CARDS_ON_PAGE);
  const content = JSON.stringify(entries);
  if (content !== drawnContent) {
    for (const card of grid.querySelectorAll('.held-card')) card.remove();
    grid.append(...entries.map(drawParkedCard));
    drawnContent = content;
  }
  setText('pendingCountChip', `${pendingReceipts.length} из ${pendingMax}`);
  findById('pendingCountChip')?.classList.toggle('full', isParkingFull());
  setShown('pendingEmptyNote', pendingReceipts.length === 0);
  setShown('pendingPager', pages > 1);
  findById('pendingPager')?.replaceChildren(...pagerButtons(pendingPage, pages, pendingGoPage));
}

export function pendingGoPage(page: number): void {
  pendingPage = page;
  drawParkedList();
}

/** The cashier can park only a receipt that has lines, and can restore a receipt only into an empty cart. */
export function updatePendingModalState(): void {
  if (!isWindowOpen('pendingModal')) return;
  const isBusy = cart.length > 0;
  const total = formatTenge(getCartTotal());
  const receipt = isBusy ? `${cart.length} поз. · ${total}` : 'Корзина пуста';
  setText(
    'pendingAddHint',
    isParkingFull() ? `Лимит ${pendingMax} из ${pendingMax} — удалите старую` : receipt,
  );
  const hold = findById<HTMLButtonElement>('holdReceiptBtn');
  if (hold) hold.disabled = !isBusy || isParkingFull();
  setText('pendingBusyInfo', `${cart.length} поз. на ${total}`);
  setShown('pendingBusyNote', isBusy && pendingReceipts.length > 0);
  for (const card of document.querySelectorAll<HTMLElement>('.held-card')) {
    card.classList.toggle('blocked', isBusy);
    card.inert = isBusy;
  }
}

/** While the server is asked, the window shows a spinner, and the tabs of the header are disabled. */
export function setParkingBusy(isWaiting: boolean): void {
  findById('pendingModal')?.setAttribute('aria-busy', String(isWaiting));
}

export function closePendingModal(): void {
  if (!isWindowOpen('pendingModal')) return;
  dropFocus();
  setWindowOpen('pendingModal', false);
  focusSearchInput();
}
