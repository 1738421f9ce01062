import type { Protocol } from 'devtools-protocol';
import { pause } from '../pause.ts';
import type { DevTools } from './devtools.ts';
import type { WindowEvents } from './shell.ts';

type State = Protocol.Browser.WindowState;

const SMALLEST = { width: 800, height: 600 };
/** While a hand still drags the window's edge, the two would pull against each other. */
const DRAG_PAUSE_MS = 300;

interface Surroundings {
  tools: Pick<DevTools, 'send'>;
  targetId: string;
  emit(name: 'enter-full-screen' | 'restore'): void;
  emit(name: 'leave-full-screen', ...args: WindowEvents['leave-full-screen']): void;
  /** Gives the page the focus, with the window to the front. */
  bringToFront(): void;
}

/** Full screen, minimised or neither: as the window system has it, which nobody but the page tells of. */
export function watchWindowState({ tools, targetId, emit, bringToFront }: Surroundings) {
  let state: State = 'normal';
  let asked: State | null = null;
  let backToFullScreen = false;
  /** A state that nobody is meant to notice, between full screen and minimised. */
  let onTheWay = false;
  let dragging: NodeJS.Timeout | undefined;

  const ask = () => tools.send('Browser.getWindowForTarget', { targetId });

  async function setBounds(bounds: Protocol.Browser.Bounds): Promise<void> {
    const { windowId } = await ask();
    await tools.send('Browser.setWindowBounds', { windowId, bounds });
  }

  /** Looks again: the page noticed a change of its size, its focus or its visibility. */
  async function read(): Promise<void> {
    const answer = await ask().catch(() => null);
    if (answer?.bounds.windowState) adopt(answer.bounds.windowState);
  }

  /** The browser has no smallest size to set; in less, the keys of the POS page don't fit. */
  async function growBack(): Promise<void> {
    const { width = 0, height = 0, windowState } = (await ask()).bounds;
    if (windowState !== 'normal' || (width >= SMALLEST.width && height >= SMALLEST.height)) return;
    await setBounds({ width: Math.max(width, SMALLEST.width), height: Math.max(height, SMALLEST.height) });
  }

  function adopt(now: State): void {
    const before = state;
    if (now === before) return;
    state = now;
    const wanted = asked === now;
    asked = null;
    if (onTheWay) return;
    if (now === 'fullscreen') emit('enter-full-screen');
    else if (before === 'minimized' && !backToFullScreen) emit('restore');
    else if (before === 'fullscreen' && now !== 'minimized') emit('leave-full-screen', !wanted);
    if (before === 'minimized') void comeUp(backToFullScreen);
    if (now !== 'minimized') backToFullScreen = false;
  }

  /** The page of a window that was down has no focus, and the scanner's keys would be lost. */
  async function comeUp(toFullScreen: boolean): Promise<void> {
    if (toFullScreen) await set('fullscreen').catch(() => {});
    bringToFront();
  }

  /** The window system obeys in its own time, or not at all; while it still moves the window, it may refuse. */
  async function set(next: State): Promise<void> {
    for (let tries = 1; state !== next && tries <= 3; tries++) {
      asked = next;
      await setBounds({ windowState: next }).catch((error) => {
        if (tries === 3) throw error;
      });
      for (let looks = 0; looks < 10 && state !== next; looks++) {
        await read();
        if (state !== next) await pause(25);
      }
    }
  }

  return {
    is: (one: State) => state === one,
    read,
    resized(): void {
      void read();
      clearTimeout(dragging);
      dragging = setTimeout(() => growBack().catch(() => {}), DRAG_PAUSE_MS).unref();
    },
    set,

    async centre(
      { width, height }: { width: number; height: number },
      screen: { width: number; height: number },
    ) {
      await set('normal');
      const middle = (free: number) => Math.max(0, Math.round(free / 2));
      await setBounds({
        width,
        height,
        left: middle(screen.width - width),
        top: middle(screen.height - height),
      });
    },

    async minimize(): Promise<void> {
      onTheWay = true;
      try {
        // The window may have come up again without its page noticing.
        await read();
        backToFullScreen ||= state === 'fullscreen';
        // The browser refuses to minimise a full-screen window, so the way leads through a normal one.
        if (state === 'fullscreen') await set('normal');
      } finally {
        onTheWay = false;
      }
      await set('minimized');
    },
  };
}
