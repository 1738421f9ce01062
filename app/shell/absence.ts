/*
 * Remembers since when the window has been minimised or without focus, and reports the length of
 * each absence once it ends. The window's events and the request to minimise share the two
 * variables `minimized` and `blurred`. A return clears its variable before it reports, so several
 * events for the same return give one report.
 */
import type { Host } from '../host.ts';
import { isOwnPos, isServerPos } from './addresses.ts';
import type { ShellWindow } from './shell.ts';

/** Counts a time into the named span that it falls in: the support reads spans, not milliseconds. */
function bucket(ms: number, spans: [below: number, name: string][], beyond: string): string {
  // The spans must be in ascending order, because the first match wins. A limit belongs to the
  // next span: with the limits 3000 and 10000, exactly 3000 ms is "3to10s".
  return spans.find(([below]) => ms < below)?.[1] ?? beyond;
}

/** The times when a scan would not reach the till: its window is minimised, or another one has the focus. */
export function watchAbsence(
  host: Pick<Host, 'state' | 'telemetry' | 'handle'>,
  live: () => ShellWindow | null,
) {
  let minimized: { at: number; fromFullScreen: boolean } | null = null;
  let blurred: { at: number; cause: 'print' | 'minimize' | null } | null = null;

  function lostFocus(): void {
    const printing = host.state.printingSince !== 0;
    if (printing) host.state.printLostFocus = true;
    // The cause is fixed now, because printing or minimising may be over when the focus returns.
    // Printing takes precedence over minimising.
    blurred = { at: Date.now(), cause: printing ? 'print' : minimized ? 'minimize' : null };
  }

  function gotFocus(): void {
    // A window can get the focus while it is still minimised. That is not a return yet.
    if (!live()?.isMinimized()) cameBack('focus');
    if (!blurred) return;
    const { at, cause } = blurred;
    blurred = null;
    const address = live()?.url() ?? '';
    host.telemetry.trackDebugEvent('pos.window.focus_lost', {
      bucket: bucket(
        Date.now() - at,
        [
          [3000, 'lt3s'],
          [10_000, '3to10s'],
        ],
        'gt10s',
      ),
      page: isOwnPos(address) ? 'offline' : isServerPos(address) ? 'online' : 'other',
      ...(cause && { cause }),
    });
  }

  async function minimize() {
    const window = live();
    if (!window) return { success: false, error: 'no_window' };
    const mine = { at: Date.now(), fromFullScreen: window.isFullScreen() };
    // Set before the call, because the window may lose its focus during it, and `lostFocus` then
    // reads the cause from here. The timer below compares this object, so it leaves a newer
    // minimise alone.
    minimized = mine;
    try {
      await window.minimize();
    } catch (error) {
      minimized = null;
      return { success: false, error: (error as Error).message };
    }
    setTimeout(() => {
      // A refused minimise must not switch the focus keeper off for good.
      if (minimized !== mine || !live() || window.isMinimized()) return;
      minimized = null;
      host.telemetry.trackDebugEvent('pos.window.minimized', {
        via: 'failed',
        fullscreen: mine.fromFullScreen,
      });
    }, 1500);
    return { success: true };
  }

  function cameBack(via: 'enter-full-screen' | 'restore' | 'focus'): void {
    if (!minimized) return;
    const { at, fromFullScreen } = minimized;
    minimized = null;
    live()?.repaint();
    host.telemetry.trackDebugEvent('pos.window.minimized', {
      via,
      fullscreen: fromFullScreen,
      bucket: bucket(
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

  host.handle({ 'minimize-window': minimize });

  return {
    // Stays true from the request until the window returns, the call fails or the timer finds the
    // window still open.
    minimizedByCashier: () => minimized !== null,
    watch(window: ShellWindow): void {
      window.on('enter-full-screen', () => cameBack('enter-full-screen'));
      window.on('restore', () => cameBack('restore'));
      window.on('focus', gotFocus);
      window.on('blur', lostFocus);
    },
  };
}
