/**
 * A scanner types into the field with the cursor. So the cursor goes back to the search field whenever no
 * other field needs it.
 */
import { findById, isVisible } from '../../lib/dom.ts';
import { focusSearchInput, showToast } from '../pos-core/index.ts';
import { isFocusKeeperOn, storeFocusKeeper } from './state.ts';
import { renderStatus } from './status.ts';

const FOCUS_TICK_MS = 800;
const AFTER_TAP_MS = 30;

/** An open window or a running scan needs no check here, because `focusSearchInput` checks for both. */
function focusSearchIfUnused(): void {
  const focused = document.activeElement as HTMLElement | null;
  if (focused?.matches('input, textarea, select') || focused?.isContentEditable) return;
  if (isFocusKeeperOn() && isVisible(findById('searchInput'))) focusSearchInput();
}

export function startFocusKeeper(): void {
  setInterval(focusSearchIfUnused, FOCUS_TICK_MS);
  document.addEventListener('pointerup', () => setTimeout(focusSearchIfUnused, AFTER_TAP_MS), {
    capture: true,
  });
}

export function setScannerFocusKeeper(on: boolean): void {
  storeFocusKeeper(on);
  focusSearchIfUnused();
  renderStatus();
  showToast(
    on ? 'Курсор будет держаться в поле поиска' : 'Курсор больше не удерживается — сканы примет ловушка',
  );
}
