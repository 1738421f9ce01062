import type { Host } from '../host.ts';
import { steadyNow } from '../steady-clock.ts';

const SLOW_PRINT_MS = 3000;

export interface PrintOutcome {
  kind: 'receipt' | 'test';
  /** The printer and the paper width from the request. */
  printer: string;
  paper: number;
  /** Why printing failed. */
  error?: string;
  /** The printer that was used because the requested one is missing. Empty means the default printer. */
  fallbackTo?: string;
}

/**
 * Measures how long a print takes. An ordinary print sends no event to support, because
 * there are hundreds of them a day.
 */
export function printStarted(host: Pick<Host, 'state' | 'window' | 'telemetry'>, now = steadyNow) {
  const { state } = host;
  const start = now();
  state.printingSince = Date.now();
  state.printLostFocus = false;

  return {
    since: state.printingSince,
    finished({ kind, printer, paper, error, fallbackTo }: PrintOutcome): void {
      const ms = Math.round(now() - start);
      const focusLost = state.printLostFocus;
      state.printingSince = 0;
      state.printLostFocus = false;
      const slow = ms > SLOW_PRINT_MS;
      const fellBack = fallbackTo !== undefined;
      if (!error && !slow && !focusLost && !fellBack) return;
      host.telemetry.trackDebugEvent('pos.print.result', {
        kind,
        success: !error,
        reason: (error || (fellBack ? 'printer_not_found' : '')).slice(0, 120),
        ...(fellBack && { printed_on: (fallbackTo || 'default').slice(0, 60) }),
        ms,
        slow,
        focus_lost: focusLost,
        printer: printer.slice(0, 60),
        paper,
        main_focused: host.window.current()?.isFocused() ?? null,
      });
    },
  };
}
