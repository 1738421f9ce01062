import { EventEmitter } from 'node:events';
import type { RequestName } from '../bridge/contract.ts';
import type { Shell, ShellWindow, WindowEvents, WindowOptions } from './shell.ts';

/** A desktop without a screen, for tests: its window does what it is told, and a test can look at it. */
export function createTestShell(userDataPath: string) {
  const events = new EventEmitter<WindowEvents>();
  const quitListeners: (() => 'hold' | 'go')[] = [];
  const secondCopyListeners: (() => void)[] = [];
  const pushes: [name: string, payload: unknown][] = [];
  const desktopState = {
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
      desktopState.url = 'file' in page ? `file://${page.file}` : page.url;
    },
    url: () => desktopState.url,
    isDestroyed: () => false,
    show() {},
    focus() {
      desktopState.focused++;
      desktopState.isFocused = true;
    },
    blur() {},
    restore() {
      desktopState.isMinimized = false;
    },
    async minimize() {
      desktopState.isMinimized = true;
    },
    isFocused: () => desktopState.isFocused,
    isMinimized: () => desktopState.isMinimized,
    isFullScreen: () => desktopState.isFullScreen,
    setFullScreen(full) {
      desktopState.isFullScreen = full;
    },
    focusPage() {
      desktopState.pageHasFocus = true;
    },
    pageHasFocus: async () => desktopState.pageHasFocus,
    repaint() {
      desktopState.repainted++;
    },
    zoom: () => desktopState.zoom,
    setZoom(factor) {
      desktopState.zoom = factor;
    },
    push: (name, payload) => void pushes.push([name, payload]),
  } satisfies ShellWindow;

  const shell = {
    userDataPath,
    beginWindow() {},
    async openWindow(options) {
      Object.assign(desktopState, { options, isFullScreen: !options.windowSize });
      return window;
    },
    quit() {
      if (!quitListeners.map((listener) => listener()).includes('hold')) shell.exit();
    },
    onQuit: (listener) => void quitListeners.push(listener),
    exit: () => void desktopState.exits.push(Date.now()),
    relaunch() {
      desktopState.relaunched = true;
    },
    onSecondCopy: (listener) => void secondCopyListeners.push(listener),
    listPrinters: async () => [],
    async printDocument({ html }) {
      await desktopState.printing;
      desktopState.printed.push(html);
    },
  } satisfies Shell;

  return {
    shell: shell as Shell,
    desktopState,
    /** What the window tells the program. */
    emitWindowEvent: <Name extends keyof WindowEvents>(name: Name, ...args: WindowEvents[Name]) =>
      void events.emit(name, ...(args as never)),
    startSecondCopy() {
      for (const listener of secondCopyListeners) listener();
    },
    /** What the page was told under this name. */
    // biome-ignore lint/suspicious/noExplicitAny: tests look into whatever was told
    pushed: (name: string): any[] =>
      pushes.filter(([pushName]) => pushName === name).map(([, payload]) => payload),
    /** Asks as a page does, over the bridge. */
    // biome-ignore lint/suspicious/noExplicitAny: tests look into whatever was answered
    ask: (name: RequestName, ...args: unknown[]): Promise<any> => desktopState.options!.answer(name, args),
  };
}
