/** The reload button in the header. Only the online page has it. */
import { isDesktop } from '../../../lib/context.ts';
import { findById, setShown } from '../../../lib/dom.ts';
import { trackEvent } from '../../../lib/track-event.ts';

let lastVisibility: 'show' | 'hide' | undefined;

export function setReloadSpinning(spinning: boolean): void {
  findById('posReloadBtn')?.classList.toggle('spinning', spinning);
}

/** `reason` is empty if the page is up to date. */
export function showOutdatedReason(reason: string): void {
  const button = findById('posReloadBtn');
  if (!findById('posReloadDot')) return;
  setShown('posReloadDot', reason !== '');
  button?.classList.toggle('has-update', reason !== '');
  if (button) button.title = reason || 'Обновить интерфейс';
}

/** Hides the button while the till is offline, because a reload would bring nothing new. */
export async function updatePosReloadVisibility(): Promise<void> {
  const button = findById('posReloadBtn');
  if (!button) return;
  if (!isDesktop()) return setShown('posReloadBtn', true);
  const status = await window.DesktopBridge?.getOnlineStatus?.().catch(() => undefined);
  const isShown = status ? status.online === true : window.isOnline !== false;
  setShown('posReloadBtn', isShown);
  const state = isShown ? 'show' : 'hide';
  if (lastVisibility && lastVisibility !== state) {
    trackEvent('pos.reload_btn.visibility', {
      new_state: state,
      prev_state: lastVisibility,
      global_isOnline: window.isOnline ?? null,
      status_source: status ? 'getOnlineStatus' : 'fallback',
    });
  }
  lastVisibility = state;
}
