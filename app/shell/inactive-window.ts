import type { Host } from '../host.ts';
import { isOfflinePosPage, isServerPosPage } from './page-addresses.ts';
import type { ShellWindow } from './shell.ts';

/** Returns the name of the time span that `ms` falls into, because support reads spans, not milliseconds. */
function timeSpanName(ms: number, spans: [below: number, name: string][], beyond: string): string {
  return spans.find(([below]) => ms < below)?.[1] ?? beyond;
}

/** Notes when the main window is minimised or has no focus, because scans do not reach the till then. */
export function watchInactiveWindow(
  host: Pick<Host, 'state' | 'telemetry' | 'handle'>,
  getLiveWindow: () => ShellWindow | null,
) {
  let minimized: { at: number; fromFullScreen: boolean } | null = null;
  let blurred: { at: number; cause: 'print' | 'minimize' | null } | null = null;

  function noteLostFocus(): void {
    const printing = host.state.printingSince !== 0;
    if (printing) host.state.printLostFocus = true;
    blurred = { at: Date.now(), cause: printing ? 'print' : minimized ? 'minimize' : null };
  }

  function handleRegainedFocus(): void {
    if (!getLiveWindow()?.isMinimized()) handleRestoredWindow('focus');
    if (!blurred) return;
    const { at, cause } = blurred;
    blurred = null;
    const address = getLiveWindow()?.url() ?? '';
    host.telemetry.trackDebugEvent('pos.window.focus_lost', {
      bucket: timeSpanName(
        Date.now() - at,
        [
          [3000, 'lt3s'],
          [10_000, '3to10s'],
        ],
        'gt10s',
      ),
      page: isOfflinePosPage(address) ? 'offline' : isServerPosPage(address) ? 'online' : 'other',
      ...(cause && { cause }),
    });
  }

  async function minimizeWindow() {
    const window = getLiveWindow();
    if (!window) return { success: false, error: 'no_window' };
    const thisRequest = { at: Date.now(), fromFullScreen: window.isFullScreen() };
    minimized = thisRequest;
    try {
      await window.minimize();
    } catch (error) {
      minimized = null;
      return { success: false, error: (error as Error).message };
    }
    setTimeout(() => {
      // If the main window was not minimised after all, forget the cashier's wish. Otherwise the till could
      // later leave the window minimised, as if the cashier had wished it.
      if (minimized !== thisRequest || !getLiveWindow() || window.isMinimized()) return;
      minimized = null;
      host.telemetry.trackDebugEvent('pos.window.minimized', {
        via: 'failed',
        fullscreen: thisRequest.fromFullScreen,
      });
    }, 1500);
    return { success: true };
  }

  function handleRestoredWindow(via: 'enter-full-screen' | 'restore' | 'focus'): void {
    if (!minimized) return;
    const { at, fromFullScreen } = minimized;
    minimized = null;
    getLiveWindow()?.repaint();
    host.telemetry.trackDebugEvent('pos.window.minimized', {
      via,
      fullscreen: fromFullScreen,
      bucket: timeSpanName(
        Date.now() - at,
        [
          [10_000, 'lt10s'],
          [60_000, '10to60s'],
          [600_000, '1to10m'],
        ],
        'gt10m',
      ),
    });
  }

  host.handle({ 'minimize-window': minimizeWindow });

  return {
    isMinimizedByCashier: () => minimized !== null,
    watch(window: ShellWindow): void {
      window.on('enter-full-screen', () => handleRestoredWindow('enter-full-screen'));
      window.on('restore', () => handleRestoredWindow('restore'));
      window.on('focus', handleRegainedFocus);
      window.on('blur', noteLostFocus);
    },
  };
}
