/** The list as the cashier sees it: the number on its tab, and the cards of its window. */
import { tenge } from '../../lib/amounts.ts';
import { find, setShown, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { pageKeys } from '../../lib/pager.ts';
import { isOpen, showWindow } from '../../lib/windows.ts';
import { getCartTotal } from '../pos-cart/index.ts';
import { focusSearchInput } from '../pos-core/index.ts';
import { drawCard } from './card.ts';

/** With the key that holds they fill two rows of six. */
const CARDS_ON_PAGE = 11;

let pendingPage = 1;
/** A card that is drawn anew under a finger loses the touch. */
let drawn = '';

export const isFull = () => pendingReceipts.length >= pendingMax;

export function drawList(isUnknown = false): void {
  updatePendingBadge();
  renderPendingReceipts(find('pendingList'));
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
  if (content !== drawn) {
    for (const card of grid.querySelectorAll('.held-card')) card.remove();
    grid.append(...entries.map(drawCard));
    drawn = content;
  }
  setText('pendingCountChip', `${pendingReceipts.length} из ${pendingMax}`);
  find('pendingCountChip')?.classList.toggle('full', isFull());
  setShown('pendingEmptyNote', pendingReceipts.length === 0);
  setShown('pendingPager', pages > 1);
  find('pendingPager')?.replaceChildren(...pageKeys(pendingPage, pages, pendingGoPage));
}

export function pendingGoPage(page: number): void {
  pendingPage = page;
  drawList();
}

/** What the open receipt allows: holding while it has lines, restoring while it has none. */
export function updatePendingModalState(): void {
  if (!isOpen('pendingModal')) return;
  const isBusy = cart.length > 0;
  const total = tenge(getCartTotal());
  const receipt = isBusy ? `${cart.length} поз. · ${total}` : 'Корзина пуста';
  setText('pendingAddHint', isFull() ? `Лимит ${pendingMax} из ${pendingMax} — удалите старую` : receipt);
  const hold = find<HTMLButtonElement>('holdReceiptBtn');
  if (hold) hold.disabled = !isBusy || isFull();
  setText('pendingBusyInfo', `${cart.length} поз. на ${total}`);
  setShown('pendingBusyNote', isBusy && pendingReceipts.length > 0);
  for (const card of document.querySelectorAll<HTMLElement>('.held-card')) {
    card.classList.toggle('blocked', isBusy);
    card.inert = isBusy;
  }
}

/** The shop takes its time. */
export function showWaiting(isWaiting: boolean): void {
  find('pendingModal')?.setAttribute('aria-busy', String(isWaiting));
}

export function closePendingModal(): void {
  if (!isOpen('pendingModal')) return;
  dropFocus();
  showWindow('pendingModal', false);
  focusSearchInput();
}
