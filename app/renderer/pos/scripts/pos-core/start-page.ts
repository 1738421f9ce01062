import { shopRules } from '../../lib/context.ts';
import { findById, setShown, setText } from '../../lib/dom.ts';
import { formatClockTime } from '../../lib/format.ts';
import { explainDisabledButtons } from './disabled-buttons.ts';
import { focusSearchInput } from './helpers.ts';
import { initDesktopOnlineStatus, startHealthCheck } from './online-status.ts';
import { initUpdateListener, initZoom, updateFullscreenButton } from './window-controls.ts';

export function updateClock(): void {
  setText('currentTime', formatClockTime(new Date()));
}

/**
 * Starts the page when its document is loaded. No step waits for another one: the shift, the printer settings
 * and the connection are checked at the same time.
 */
export function startPage(): void {
  const host = window.DesktopBridge;
  updateClock();
  setInterval(updateClock, 1000);
  window.renderCart?.();
  disableButtonsWithoutScript();
  explainDisabledButtons();
  closeListsOnOutsideClick();
  document.addEventListener('fullscreenchange', updateFullscreenButton);
  host?.onFullscreenChanged?.((isFullscreen) => {
    setShown('fullscreenBtn', !isFullscreen);
    window.updateWindowModeLabel?.(isFullscreen);
  });
  document.addEventListener('keydown', (event) => window.handleKeydown?.(event), { capture: true });

  startHealthCheck();
  window.cdClear?.();
  initDesktopOnlineStatus();

  window.initLocalSearchMode?.();
  if (host) {
    for (const id of ['localSearchToggle', 'zoomControl', 'windowModeBtn']) setShown(id, true);
    initZoom();
  } else setShown('minimizeBtn', false);

  window.checkCurrentShift?.();
  if (shopRules().pos_allow_discount) setShown('discountBtn', true);
  window.loadPaymentPurposes?.();
  // The shift check is more urgent than the parked receipts.
  setTimeout(() => window.initPendingReceipts?.(), 500);
  window.loadReceiptSettings?.();
  window.initPrinterSettings?.();
  initUpdateListener();
  // Another program, the print dialog or a system message may have taken the cursor out of the search field.
  window.addEventListener('focus', () => setTimeout(focusSearchInput, 100));
}

/**
 * Finds the name of the function that an `onclick` calls. The server's HTML may contain any other code there,
 * for example `if (` or `event.stop(`, which must not match.
 */
const PLAIN_CALL = /^\s*(?!(?:if|for|while|switch|return|void|typeof|function|async)\b)([\w$]+)\s*\(/;

/**
 * Disables the buttons whose function this page lacks. Otherwise they would do nothing, without any message.
 */
function disableButtonsWithoutScript(): void {
  for (const button of document.querySelectorAll<HTMLButtonElement>('button[onclick]')) {
    const name = PLAIN_CALL.exec(button.getAttribute('onclick') ?? '')?.[1];
    // The name can also be a method of the button itself.
    if (!name || name in button) continue;
    if (typeof (window as unknown as Record<string, unknown>)[name] === 'function') continue;
    button.disabled = true;
    button.title = 'На этой кассе функция недоступна';
  }
}

function closeListsOnOutsideClick(): void {
  document.addEventListener('click', ({ target }) => {
    if (!(target instanceof Element)) return;
    if (!target.closest('.pos-search-wrapper')) findById('searchResults')?.classList.remove('show');
    if (!target.closest('#sellerSelectorWrap')) findById('sellerSelectorWrap')?.classList.remove('open');
  });
}
