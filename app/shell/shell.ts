import type { PushName, PushPayload } from '../bridge/contract.ts';
import type { ShellPrinting } from './printing/printing.ts';

/**
 * The program and its main window, as the other modules of the host use them. Everything that depends on the
 * browser is hidden behind this interface.
 */
export interface Shell extends ShellPrinting {
  readonly userDataPath: string;

  /**
   * Begins to open the main window. Nothing else takes as long at the start of the till, so call this as early
   * as possible.
   */
  beginWindow(start: WindowStart): void;
  /** Connects to the main window that `beginWindow` has started. */
  openWindow(options: WindowOptions): Promise<ShellWindow>;

  /** Ends the program. If a listener of `onQuit` returns "hold", that listener must call `exit` later. */
  quit(): void;
  onQuit(listener: () => 'hold' | 'go'): void;
  /**
   * Ends the process without asking the listeners. The browser still gets time to
   * save what its pages have stored.
   */
  exit(code: number): void;
  /** Makes the program start again, with the same command line, when this process ends. */
  relaunch(): void;
  /** Called after a second copy was started. That copy ends by itself. */
  onSecondCopy(listener: () => void): void;
}

export interface WindowStart {
  /** The local page with which the main window opens. */
  firstPage: string;
  developerTools: boolean;
}

export interface WindowOptions {
  /** Null for full screen, otherwise the size of a window in the middle of the screen. */
  windowSize: { width: number; height: number } | null;
  /** The folders with the till's own pages. No other file opens in the main window. */
  pageFolders: string[];
  /** Runs before the scripts of each page that may use the bridge: local pages and pages of the server. */
  bridgeScript: string;
  /**
   * An expression that is true if the cashier can work with a page of the server.
   * Otherwise the load has failed.
   */
  isWorkingPageScript: string;
  /** Answers a request over the bridge. Only pages that may use the bridge get an answer. */
  answer: (name: string, args: unknown[]) => Promise<unknown>;
}

/** An address that a page tries to open by itself. `cancel` keeps the current page. */
export interface Navigation {
  url: string;
  cancel(): void;
}

export interface FailedLoad {
  /** The address that was first requested, before any redirect. For a broken page, the page's address. */
  url: string;
  code: string;
  text: string;
}

export interface WindowEvents {
  focus: [];
  blur: [];
  restore: [];
  'enter-full-screen': [];
  /** True if the till has not asked for this, for example if the cashier has used a key of the browser. */
  'leave-full-screen': [byKey: boolean];
  /** A page tries to open another address. Nothing has been requested yet. */
  navigate: [Navigation];
  /** A page could not be loaded, and no newer load has replaced it. */
  'load-failed': [FailedLoad];
  'load-finished': [];
  /** F11 was pressed. This works on every page. */
  'full-screen-key': [];
  closed: [];
}

export interface ShellWindow {
  on<Name extends keyof WindowEvents>(name: Name, listener: (...args: WindowEvents[Name]) => void): void;

  /** Shows a local page or an address. A later call replaces a load that is still running. */
  load(page: { file: string } | { url: string }): void;
  /** The address of the current page, or the empty text. */
  url(): string;
  isDestroyed(): boolean;

  show(): void;
  focus(): void;
  /** Makes the browser find out again whether its page has the focus. */
  blur(): void;
  restore(): void;
  minimize(): Promise<void>;
  isFocused(): boolean;
  isMinimized(): boolean;
  isFullScreen(): boolean;
  setFullScreen(full: boolean): void;

  /** Gives the page in the main window the input focus, without touching the window itself. */
  focusPage(): void;
  /** Whether the page has the focus, or null if it does not answer. */
  pageHasFocus(): Promise<boolean | null>;
  repaint(): void;
  zoom(): number;
  setZoom(factor: number): void;

  /** Sends an event to the current page. It is lost if there is no page that may use the bridge. */
  push<Name extends PushName>(name: Name, payload: PushPayload<Name>): void;
}
