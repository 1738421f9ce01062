/**
 * The main window may receive keys although the page has no focus, for example after printing. Then the
 * browser types nothing into the search field. `collectScanKey` saves such scans, and the host repairs the
 * focus.
 */
import { isDesktop } from '../../lib/context.ts';
import { isVisible } from '../../lib/dom.ts';
import { searchField } from '../../lib/fields.ts';
import { listOpenWindows } from '../../lib/windows.ts';

const NF_HEAL_MIN_MS = 5000;

let _nfHealAt = 0;

/** True if the cursor is in the search field, but the field receives no characters. */
export function isPageUnfocused(event: KeyboardEvent): boolean {
  if (document.hasFocus() || !isDesktop() || event.ctrlKey || event.altKey || event.metaKey) return false;
  const field = searchField();
  return isVisible(field) && document.activeElement === field && listOpenWindows().length === 0;
}

/**
 * Asks the host to repair the focus. The page gets keys, so the main window is the active one in the system.
 * No other program is disturbed.
 */
export function _nfRequestHeal(): void {
  const host = window.DesktopBridge;
  const now = Date.now();
  if (!host?.healWindowFocus || now - _nfHealAt < NF_HEAL_MIN_MS) return;
  _nfHealAt = now;
  host.healWindowFocus({ trigger: 'keys' }).catch(() => undefined);
}
