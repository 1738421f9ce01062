import { EventEmitter } from 'node:events';
import type { RequestName } from '../bridge/contract.ts';
import type { Shell, ShellWindow, WindowEvents, WindowOptions } from './shell.ts';

/** A shell without a browser, for tests. `desktopState` shows what the main window was told to do. */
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
    /** How often the program gave its main window the focus. */
    focused: 0,
    repainted: 0,
    /** Printing waits until this promise is settled. */
    printing: null as Promise<unknown> | null,
    /** Documents that went to the printer. */
    printed: [] as string[],
    /** When the program ended, in `Date.now()` time. Tests check what was finished by then. */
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
    /** Sends an event of the main window to the program. */
    emitWindowEvent: <Name extends keyof WindowEvents>(name: Name, ...args: WindowEvents[Name]) =>
      void events.emit(name, ...(args as never)),
    startSecondCopy() {
      for (const listener of secondCopyListeners) listener();
    },
    /** The data of all events with this name that the page got. */
    // biome-ignore lint/suspicious/noExplicitAny: tests read the fields of any event
    pushed: (name: string): any[] =>
      pushes.filter(([pushName]) => pushName === name).map(([, payload]) => payload),
    /** Sends a request over the bridge, as a page does. */
    // biome-ignore lint/suspicious/noExplicitAny: tests read the fields of any answer
    ask: (name: RequestName, ...args: unknown[]): Promise<any> => desktopState.options!.answer(name, args),
  };
}
