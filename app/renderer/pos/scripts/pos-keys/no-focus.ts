/**
 * After a print or a notice the window can receive keys while the page believes itself unfocused: the browser then
 * puts no character into the search field. The trap saves such scans, and the host is asked to mend the focus.
 */
import { isDesktop } from '../../lib/context.ts';
import { isVisible } from '../../lib/dom.ts';
import { searchField } from '../../lib/fields.ts';
import { listOpenWindows } from '../../lib/windows.ts';

const NF_HEAL_MIN_MS = 5000;

let _nfHealAt = 0;

/** The search field holds a cursor that receives nothing. */
export function isPageUnfocused(event: KeyboardEvent): boolean {
  if (document.hasFocus() || !isDesktop() || event.ctrlKey || event.altKey || event.metaKey) return false;
  const field = searchField();
  return isVisible(field) && document.activeElement === field && listOpenWindows().length === 0;
}

/** The keys are proof that the window has the system's focus, so no other program is disturbed. */
export function _nfRequestHeal(): void {
  const host = window.DesktopBridge;
  const now = Date.now();
  if (!host?.healWindowFocus || now - _nfHealAt < NF_HEAL_MIN_MS) return;
  _nfHealAt = now;
  host.healWindowFocus({ trigger: 'keys' }).catch(() => undefined);
}
