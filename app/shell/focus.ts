import type { FocusKeeper, Host } from '../host.ts';
import { pause } from '../pause.ts';
import type { HealResult } from './bridge.ts';
import type { ShellWindow } from './shell.ts';

/**
 * Milliseconds between two repairs. Each repair can take the focus from the main window for a moment, so more
 * of them would disturb the cashier.
 */
const MIN_INTERVAL_MS = 5000;
/** Milliseconds to wait after each step, before the page is asked whether it has the focus now. */
const STAGE_WAIT_MS = { focus: 250, webcontents: 150, blurfocus: 250 };

type Stage = keyof typeof STAGE_WAIT_MS;
type HealedWindow = Pick<
  ShellWindow,
  'isDestroyed' | 'isFocused' | 'focus' | 'blur' | 'focusPage' | 'pageHasFocus'
>;

interface HealerDeps {
  getWindow(): HealedWindow | null;
  track?(eventType: string, details: Record<string, unknown>): void;
  sleep?(ms: number): Promise<void>;
  log?(...line: unknown[]): void;
  now?(): number;
}

/**
 * Repairs the input focus. Sometimes the main window gets the scanner's keys, but its page believes that it
 * has no focus, so nothing is typed. The gentlest step comes first, and the page is asked after each step.
 */
export function createFocusHealer({ getWindow, track, sleep = pause, log, now = Date.now }: HealerDeps) {
  let lastAt = 0;

  const getLiveWindow = () => {
    const window = getWindow();
    return window && !window.isDestroyed() ? window : null;
  };

  async function heal(
    trigger: string,
    { keysProven = false, force = false }: { keysProven?: boolean; force?: boolean } = {},
  ): Promise<HealResult> {
    const window = getLiveWindow();
    if (!window) return { skipped: 'no_window' };
    const focusedBefore = window.isFocused();
    // If the main window has no focus, the cashier may be working in another program, which must keep the
    // focus. `keysProven` means that keys have arrived in the main window.
    if (!focusedBefore && !keysProven) return { skipped: 'window_not_focused' };
    const pageFocus = await window.pageHasFocus();
    if (pageFocus !== false) return { skipped: pageFocus ? 'already_focused' : 'unknown' };
    const started = now();
    if (!force && started - lastAt < MIN_INTERVAL_MS) return { skipped: 'throttled' };
    lastAt = started;

    const actions: [Stage, () => void][] = [
      [
        'webcontents',
        () => {
          window.focusPage();
        },
      ],
      [
        'blurfocus',
        () => {
          window.blur();
          window.focus();
          window.focusPage();
        },
      ],
    ];
    if (!focusedBefore) {
      actions.unshift([
        'focus',
        () => {
          window.focus();
          window.focusPage();
        },
      ]);
    }

    let stage: Stage | 'none' = 'none';
    try {
      for (const [name, act] of actions) {
        try {
          act();
        } catch (error) {
          log?.('focus-heal stage', name, 'error:', (error as Error).message);
        }
        await sleep(STAGE_WAIT_MS[name]);
        const healed = (await window.pageHasFocus()) === true;
        // The last step takes the focus away for a moment. The main window must get it back.
        if (name === 'blurfocus' && getLiveWindow() && !window.isFocused()) window.focus();
        if (healed) {
          stage = name;
          break;
        }
      }
    } catch (error) {
      log?.('focus-heal error:', (error as Error).message);
    }

    const record = {
      trigger,
      stage,
      healed: stage !== 'none',
      main_focused_before: focusedBefore,
      main_focused_after: getLiveWindow()?.isFocused() ?? null,
      ms: now() - started,
    };
    track?.('pos.window.refocus', record);
    log?.('focus-heal', JSON.stringify(record));
    return record;
  }

  return { heal };
}

export function createFocusKeeper(host: Pick<Host, 'window' | 'telemetry' | 'handle'>): FocusKeeper {
  const { heal } = createFocusHealer({
    getWindow: () => host.window.current(),
    track: (eventType, details) => host.telemetry.trackDebugEvent(eventType, details),
    log: console.log,
  });

  host.handle({
    'window:heal-focus': async (opts) => {
      try {
        return await heal(opts?.trigger || 'keys', { keysProven: true });
      } catch (error) {
        return { skipped: 'error', error: (error as Error).message };
      }
    },
  });

  return {
    heal,
    refocusMainWindow() {
      const window = host.window.current();
      if (!window || window.isDestroyed()) return;
      if (window.isMinimized()) {
        if (host.window.isMinimizedByCashier()) return;
        window.restore();
      }
      window.focus();
      window.focusPage();
    },
  };
}
