import { EventEmitter } from 'node:events';
import type { RequestName } from '../bridge/contract.ts';
import type { Shell, ShellWindow, WindowEvents, WindowOptions } from './shell.ts';

/** A desktop without a screen, for tests: its window does what it is told, and a test can look at it. */
export function createTestShell(userDataPath: string) {
  const events = new EventEmitter<WindowEvents>();
  const quitting: (() => 'hold' | 'go')[] = [];
  const secondCopy: (() => void)[] = [];
  const pushes: [name: string, payload: unknown][] = [];
  const seen = {
    url: 'file:///till/loading/loading.html',
    isFullScreen: true,
    isMinimized: false,
    isFocused: true,
    pageHasFocus: true as boolean | null,
    zoom: 1,
    /** How often the program gave itself the focus. */
    focused: 0,
    repainted: 0,
    /** A printer takes its time until this is settled. */
    printing: null as Promise<unknown> | null,
    /** Documents that went to the printer. */
    printed: [] as string[],
    /** When the process ended, by `Date.now()`; a test looks what was done by then. */
    exits: [] as number[],
    relaunched: false,
    options: null as WindowOptions | null,
  };

  const window = {
    on: (name, listener) => void events.on(name, listener as never),
    load: (page) => {
      seen.url = 'file' in page ? `file://${page.file}` : page.url;
    },
    url: () => seen.url,
    isDestroyed: () => false,
    show() {},
    focus() {
      seen.focused++;
      seen.isFocused = true;
    },
    blur() {},
    restore() {
      seen.isMinimized = false;
    },
    async minimize() {
      seen.isMinimized = true;
    },
    isFocused: () => seen.isFocused,
    isMinimized: () => seen.isMinimized,
    isFullScreen: () => seen.isFullScreen,
    setFullScreen(full) {
      seen.isFullScreen = full;
    },
    focusPage() {
      seen.pageHasFocus = true;
    },
    pageHasFocus: async () => seen.pageHasFocus,
    repaint() {
      seen.repainted++;
    },
    zoom: () => seen.zoom,
    setZoom(factor) {
      seen.zoom = factor;
    },
    push: (name, payload) => void pushes.push([name, payload]),
  } satisfies ShellWindow;

  const shell = {
    userDataPath,
    beginWindow() {},
    async openWindow(options) {
      Object.assign(seen, { options, isFullScreen: !options.windowed });
      return window;
    },
    quit() {
      if (!quitting.map((listener) => listener()).includes('hold')) shell.exit();
    },
    onQuit: (listener) => void quitting.push(listener),
    exit: () => void seen.exits.push(Date.now()),
    relaunch() {
      seen.relaunched = true;
    },
    onSecondCopy: (listener) => void secondCopy.push(listener),
    listPrinters: async () => [],
    async printDocument({ html }) {
      await seen.printing;
      seen.printed.push(html);
    },
  } satisfies Shell;

  return {
    shell: shell as Shell,
    seen,
    /** What the window tells the program. */
    tell: <Name extends keyof WindowEvents>(name: Name, ...args: WindowEvents[Name]) =>
      void events.emit(name, ...(args as never)),
    startSecondCopy() {
      for (const listener of secondCopy) listener();
    },
    /** What the page was told under this name. */
    // biome-ignore lint/suspicious/noExplicitAny: tests look into whatever was told
    pushed: (name: string): any[] => pushes.filter(([told]) => told === name).map(([, payload]) => payload),
    /** Asks as a page does, over the bridge. */
    // biome-ignore lint/suspicious/noExplicitAny: tests look into whatever was answered
    ask: (name: RequestName, ...args: unknown[]): Promise<any> => seen.options!.answer(name, args),
  };
}
