import type { RequestHandlers } from './bridge/contract.ts';
import { buildHost } from './build-host.ts';
import type { Protection } from './config/protection.ts';
import { type AppConfig, defaultConfig } from './config/schema.ts';
import type { ConfigStore, MainWindow } from './host.ts';
import type { SelectedCashier } from './records/people.ts';
import { isOfflinePosPage } from './shell/page-addresses.ts';
import type { ShellWindow } from './shell/shell.ts';

interface TestHostOptions {
  /**
   * The folder of the local database. The database opens with its first call, so a test that makes no such
   * call needs no folder.
   */
  userDataPath?: string;
  /** Settings that replace the defaults. They are kept in memory. */
  settings?: Partial<AppConfig>;
  /** A real config store and real protection, for tests that check the files on the disk. */
  config?: ConfigStore;
  protection?: Protection;
}

/**
 * The host with all modules of `buildHost`, and a fake main window that only records the calls. The modules
 * are created, but not started. They call each other through `host`, so a test can replace `host.sync`, for
 * example.
 */
export function createTestHost({ userDataPath = '', settings, config, protection }: TestHostOptions = {}) {
  const { host, handlers } = buildHost({
    version: '3.1.4',
    userDataPath,
    config: config ?? createConfigInMemory(settings),
    protection: protection ?? { conceal: (text) => text, reveal: (text) => text },
  });
  const page = { url: 'file:///till/loading/loading.html' };
  const pushes: [name: string, payload: unknown][] = [];
  const serverPosShown: string[] = [];
  const window = { url: () => page.url, isDestroyed: () => false } as ShellWindow;
  host.window = {
    current: () => window,
    isOnPosOfflinePage: () => isOfflinePosPage(page.url),
    showServerPos: (sessionId) => void serverPosShown.push(sessionId),
    push: (name, payload) => void pushes.push([name, payload]),
  } as Partial<MainWindow> as MainWindow;

  return {
    host,
    /** The handlers of the bridge requests. A test calls them as a page would. */
    handlers: handlers as Required<RequestHandlers>,
    /** The page in the main window. A test can set its address. */
    page,
    /** The sessions with which the server's POS page was opened. */
    serverPosShown,
    /** The data of all events with this name that the page got, in their order. */
    // biome-ignore lint/suspicious/noExplicitAny: each event has other data, and tests read all of it
    pushed: (name: string): any[] =>
      pushes.filter(([pushedName]) => pushedName === name).map(([, payload]) => payload),
  };
}

export type TestHost = ReturnType<typeof createTestHost>;

function createConfigInMemory(settings: Partial<AppConfig> = {}): ConfigStore {
  let saved = { ...defaultConfig, ...settings };
  let selectedCashier: SelectedCashier | null = null;
  function save(config: AppConfig): boolean {
    saved = { ...config };
    return true;
  }
  return {
    load: () => ({ ...saved }),
    save,
    clear: () => save(defaultConfig),
    isConfigured: () => Boolean(saved.token && saved.cash_register_id),
    getSelectedCashier: () => selectedCashier,
    setSelectedCashier(cashier) {
      selectedCashier = cashier;
    },
  };
}
