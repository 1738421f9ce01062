/** The header's reload key, which only the server's page has. */
import { isDesktop } from '../../../lib/context.ts';
import { find } from '../../../lib/dom.ts';
import { track } from '../../../lib/track.ts';

let lastState: 'show' | 'hide' | undefined;

export function setSpinning(spinning: boolean): void {
  find('posReloadBtn')?.classList.toggle('spinning', spinning);
}

/** `reason` is empty while the page is the server's latest. */
export function markOutdated(reason: string): void {
  const [button, dot] = [find('posReloadBtn'), find('posReloadDot')];
  if (!dot) return;
  dot.hidden = !reason;
  button?.classList.toggle('has-update', reason !== '');
  if (button) button.title = reason || 'Обновить интерфейс';
}

/** Without the server a reload brings nothing new. */
export async function updatePosReloadVisibility(): Promise<void> {
  const button = find('posReloadBtn');
  if (!button) return;
  if (!isDesktop()) {
    button.hidden = false;
    return;
  }
  const status = await window.DesktopBridge?.getOnlineStatus?.().catch(() => undefined);
  button.hidden = status ? status.online !== true : window.isOnline === false;
  const state = button.hidden ? 'hide' : 'show';
  if (lastState && lastState !== state) {
    track('pos.reload_btn.visibility', {
      new_state: state,
      prev_state: lastState,
      global_isOnline: window.isOnline ?? null,
      status_source: status ? 'getOnlineStatus' : 'fallback',
    });
  }
  lastState = state;
}
