import type { Protocol } from 'devtools-protocol';
import { pause } from '../pause.ts';
import type { DevTools } from './devtools.ts';
import type { WindowEvents } from './shell.ts';

type State = Protocol.Browser.WindowState;

const SMALLEST = { width: 800, height: 600 };
/**
 * The till enlarges a window that is too small only after this pause. Otherwise it would work against a
 * cashier who is still resizing the window.
 */
const DRAG_PAUSE_MS = 300;

interface WindowStateDeps {
  tools: Pick<DevTools, 'send'>;
  targetId: string;
  emit(name: 'enter-full-screen' | 'restore'): void;
  emit(name: 'leave-full-screen', ...args: WindowEvents['leave-full-screen']): void;
  /** Brings the main window to the front and gives its page the focus. */
  bringToFront(): void;
}

/**
 * Knows whether the main window is in full screen, minimised or normal. The system does not report changes,
 * so the state is read again when the page notices one.
 */
export function watchWindowState({ tools, targetId, emit, bringToFront }: WindowStateDeps) {
  let state: State = 'normal';
  let requestedState: State | null = null;
  let backToFullScreen = false;
  /** True while the window changes from full screen to minimised. The states in between are not reported. */
  let isChangingState = false;
  let resizeTimer: NodeJS.Timeout | undefined;

  const readWindow = () => tools.send('Browser.getWindowForTarget', { targetId });

  async function setBounds(bounds: Protocol.Browser.Bounds): Promise<void> {
    const { windowId } = await readWindow();
    await tools.send('Browser.setWindowBounds', { windowId, bounds });
  }

  /** Reads the state again, for example after the page has noticed a change of size, focus or visibility. */
  async function refreshState(): Promise<void> {
    const answer = await readWindow().catch(() => null);
    if (answer?.bounds.windowState) handleNewState(answer.bounds.windowState);
  }

  /**
   * Enlarges the main window if it is too small for the buttons of the POS page. The
   * browser has no setting for this.
   */
  async function enforceSmallestSize(): Promise<void> {
    const { width = 0, height = 0, windowState } = (await readWindow()).bounds;
    if (windowState !== 'normal' || (width >= SMALLEST.width && height >= SMALLEST.height)) return;
    await setBounds({ width: Math.max(width, SMALLEST.width), height: Math.max(height, SMALLEST.height) });
  }

  function handleNewState(newState: State): void {
    const oldState = state;
    if (newState === oldState) return;
    state = newState;
    const wanted = requestedState === newState;
    requestedState = null;
    if (isChangingState) return;
    // The system can minimise the window, too, for example by Win+D. Its size may be normal after that.
    if (oldState === 'fullscreen' && newState === 'minimized') backToFullScreen = true;
    if (newState === 'fullscreen') emit('enter-full-screen');
    else if (oldState === 'minimized' && !backToFullScreen) emit('restore');
    else if (oldState === 'fullscreen' && newState !== 'minimized') emit('leave-full-screen', !wanted);
    if (oldState === 'minimized') void showRestoredWindow(backToFullScreen);
    if (newState !== 'minimized') backToFullScreen = false;
  }

  /** After a window was minimised, its page has no focus, and the scanner's keys would be lost. */
  async function showRestoredWindow(toFullScreen: boolean): Promise<void> {
    if (toFullScreen) await setState('fullscreen').catch(() => {});
    bringToFront();
  }

  /**
   * The system may change the window late or not at all. While the window is still moving, it may also
   * refuse. So this is tried three times.
   */
  async function setState(next: State): Promise<void> {
    for (let tries = 1; state !== next && tries <= 3; tries++) {
      requestedState = next;
      await setBounds({ windowState: next }).catch((error) => {
        if (tries === 3) throw error;
      });
      for (let looks = 0; looks < 10 && state !== next; looks++) {
        await refreshState();
        if (state !== next) await pause(25);
      }
    }
  }

  return {
    isInState: (one: State) => state === one,
    refreshState,
    resized(): void {
      void refreshState();
      clearTimeout(resizeTimer);
      resizeTimer = setTimeout(() => enforceSmallestSize().catch(() => {}), DRAG_PAUSE_MS).unref();
    },
    setState,

    async centre(
      { width, height }: { width: number; height: number },
      screen: { width: number; height: number },
    ) {
      await setState('normal');
      const margin = (free: number) => Math.max(0, Math.round(free / 2));
      await setBounds({
        width,
        height,
        left: margin(screen.width - width),
        top: margin(screen.height - height),
      });
    },

    async minimize(): Promise<void> {
      isChangingState = true;
      try {
        // Read the state again, because the window may have been restored without its page noticing.
        await refreshState();
        backToFullScreen ||= state === 'fullscreen';
        // The browser can't minimise a full-screen window, so the window becomes a normal one first.
        if (state === 'fullscreen') await setState('normal');
      } finally {
        isChangingState = false;
      }
      await setState('minimized');
    },
  };
}
