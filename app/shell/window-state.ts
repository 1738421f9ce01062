import type { Protocol } from 'devtools-protocol';
import { pause } from '../pause.ts';
import type { DevTools } from './devtools.ts';
import type { WindowEvents } from './shell.ts';

type State = Protocol.Browser.WindowState;

const SMALLEST = { width: 800, height: 600 };
/** While a hand still drags the window's edge, the two would pull against each other. */
const DRAG_PAUSE_MS = 300;

interface WindowStateDeps {
  tools: Pick<DevTools, 'send'>;
  targetId: string;
  emit(name: 'enter-full-screen' | 'restore'): void;
  emit(name: 'leave-full-screen', ...args: WindowEvents['leave-full-screen']): void;
  /** Gives the page the focus, with the window to the front. */
  bringToFront(): void;
}

/** Full screen, minimised or neither: as the window system has it, which nobody but the page tells of. */
export function watchWindowState({ tools, targetId, emit, bringToFront }: WindowStateDeps) {
  let state: State = 'normal';
  let requestedState: State | null = null;
  let backToFullScreen = false;
  /** A state that nobody is meant to notice, between full screen and minimised. */
  let isChangingState = false;
  let resizeTimer: NodeJS.Timeout | undefined;

  const readWindow = () => tools.send('Browser.getWindowForTarget', { targetId });

  async function setBounds(bounds: Protocol.Browser.Bounds): Promise<void> {
    const { windowId } = await readWindow();
    await tools.send('Browser.setWindowBounds', { windowId, bounds });
  }

  /** Looks again: the page noticed a change of its size, its focus or its visibility. */
  async function readState(): Promise<void> {
    const answer = await readWindow().catch(() => null);
    if (answer?.bounds.windowState) noteState(answer.bounds.windowState);
  }

  /** The browser has no smallest size to set; in less, the keys of the POS page don't fit. */
  async function enforceSmallestSize(): Promise<void> {
    const { width = 0, height = 0, windowState } = (await readWindow()).bounds;
    if (windowState !== 'normal' || (width >= SMALLEST.width && height >= SMALLEST.height)) return;
    await setBounds({ width: Math.max(width, SMALLEST.width), height: Math.max(height, SMALLEST.height) });
  }

  function noteState(now: State): void {
    const before = state;
    if (now === before) return;
    state = now;
    const wanted = requestedState === now;
    requestedState = null;
    if (isChangingState) return;
    if (now === 'fullscreen') emit('enter-full-screen');
    else if (before === 'minimized' && !backToFullScreen) emit('restore');
    else if (before === 'fullscreen' && now !== 'minimized') emit('leave-full-screen', !wanted);
    if (before === 'minimized') void showRestoredWindow(backToFullScreen);
    if (now !== 'minimized') backToFullScreen = false;
  }

  /** The page of a window that was down has no focus, and the scanner's keys would be lost. */
  async function showRestoredWindow(toFullScreen: boolean): Promise<void> {
    if (toFullScreen) await setState('fullscreen').catch(() => {});
    bringToFront();
  }

  /** The window system obeys in its own time, or not at all; while it still moves the window, it may refuse. */
  async function setState(next: State): Promise<void> {
    for (let tries = 1; state !== next && tries <= 3; tries++) {
      requestedState = next;
      await setBounds({ windowState: next }).catch((error) => {
        if (tries === 3) throw error;
      });
      for (let looks = 0; looks < 10 && state !== next; looks++) {
        await readState();
        if (state !== next) await pause(25);
      }
    }
  }

  return {
    isInState: (one: State) => state === one,
    readState,
    resized(): void {
      void readState();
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
        // The window may have come up again without its page noticing.
        await readState();
        backToFullScreen ||= state === 'fullscreen';
        // The browser refuses to minimise a full-screen window, so the way leads through a normal one.
        if (state === 'fullscreen') await setState('normal');
      } finally {
        isChangingState = false;
      }
      await setState('minimized');
    },
  };
}
