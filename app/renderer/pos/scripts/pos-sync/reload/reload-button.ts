/** The header's reload key, which only the server's page has. */
import { isDesktop } from '../../../lib/context.ts';
import { findById } from '../../../lib/dom.ts';
import { trackEvent } from '../../../lib/track-event.ts';

let lastVisibility: 'show' | 'hide' | undefined;

export function setReloadSpinning(spinning: boolean): void {
  findById('posReloadBtn')?.classList.toggle('spinning', spinning);
}

/** `reason` is empty while the page is the server's latest. */
export function showOutdatedReason(reason: string): void {
  const [button, dot] = [findById('posReloadBtn'), findById('posReloadDot')];
  if (!dot) return;
  dot.hidden = !reason;
  button?.classList.toggle('has-update', reason !== '');
  if (button) button.title = reason || 'Обновить интерфейс';
}

/** Without the server a reload brings nothing new. */
export async function updatePosReloadVisibility(): Promise<void> {
  const button = findById('posReloadBtn');
  if (!button) return;
  if (!isDesktop()) {
    button.hidden = false;
    return;
  }
  const status = await window.DesktopBridge?.getOnlineStatus?.().catch(() => undefined);
  button.hidden = status ? status.online !== true : window.isOnline === false;
  const state = button.hidden ? 'hide' : 'show';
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
