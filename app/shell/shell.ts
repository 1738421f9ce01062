import type { PushName, PushPayload } from '../bridge/contract.ts';
import type { ShellPrinting } from './printing/printing.ts';

/**
 * The desktop shell as the rest of the host sees it: one program, one main window. Everything that
 * depends on the browser behind it stays on the other side of this interface.
 */
export interface Shell extends ShellPrinting {
  readonly userDataPath: string;

  /** Starts the window on its way to the screen, which takes longer than anything else at a start. */
  beginWindow(start: WindowStart): void;
  /** Takes over the window that was begun. */
  openWindow(options: WindowOptions): Promise<ShellWindow>;

  /** Asks everybody who listens to `onQuit`; the first one that answers "hold" keeps the program alive. */
  quit(): void;
  onQuit(listener: () => 'hold' | 'go'): void;
  /** Ends the process; nobody is asked, but the browser may first write down what its pages have stored. */
  exit(code: number): void;
  /** Starts the program again, with the same command line, once this process has ended. */
  relaunch(): void;
  /** A second copy was started and has ended by itself. */
  onSecondCopy(listener: () => void): void;
}

export interface WindowStart {
  /** The local page to start with: the window opens with it already on its way to the screen. */
  firstPage: string;
  developerTools: boolean;
}

export interface WindowOptions {
  /** Null for the whole display, else a centred window of this size. */
  windowSize: { width: number; height: number } | null;
  /** The folders whose files are pages of the program; no other file opens in the window. */
  pageFolders: string[];
  /** Runs before the scripts of each page that may use the bridge: a local one, or the server's. */
  bridgeScript: string;
  /** An expression that is true in a server's page that can be worked with; any other counts as a failed load. */
  isWorkingPageScript: string;
  /** Answers a bridge call; asked for calls of those pages only. */
  answer: (name: string, args: unknown[]) => Promise<unknown>;
}

/** What a page tried to do by itself; `cancel` leaves the present page where it is. */
export interface Navigation {
  url: string;
  cancel(): void;
}

export interface FailedLoad {
  /** What was first asked for, before any redirect; or the page that is shown, when it is broken. */
  url: string;
  code: string;
  text: string;
}

export interface WindowEvents {
  focus: [];
  blur: [];
  restore: [];
  'enter-full-screen': [];
  /** True when the cashier left it by a key that the browser keeps for itself. */
  'leave-full-screen': [byKey: boolean];
  /** A page-made navigation, before anything is requested. */
  navigate: [Navigation];
  /** The main frame's document could not be loaded, and no newer load has replaced it. */
  'load-failed': [FailedLoad];
  'load-finished': [];
  /** F11 was pressed, on whatever page. */
  'full-screen-key': [];
  closed: [];
}

export interface ShellWindow {
  on<Name extends keyof WindowEvents>(name: Name, listener: (...args: WindowEvents[Name]) => void): void;

  /** Shows a local page file or an address. Loads that come later replace the one under way. */
  load(page: { file: string } | { url: string }): void;
  /** The address of the page shown, or the empty text. */
  url(): string;
  isDestroyed(): boolean;

  show(): void;
  focus(): void;
  /** Makes the window system work out anew which page has the focus. */
  blur(): void;
  restore(): void;
  minimize(): Promise<void>;
  isFocused(): boolean;
  isMinimized(): boolean;
  isFullScreen(): boolean;
  setFullScreen(full: boolean): void;

  /** Gives the page inside the window the input focus, without touching the window itself. */
  focusPage(): void;
  /** Whether the page's document has the focus, or null when it does not answer. */
  pageHasFocus(): Promise<boolean | null>;
  repaint(): void;
  zoom(): number;
  setZoom(factor: number): void;

  /** Hands an event to the page shown; lost when there is none that may hear it. */
  push<Name extends PushName>(name: Name, payload: PushPayload<Name>): void;
}
