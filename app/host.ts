import type { PushName, PushPayload, RequestHandlers } from './bridge/contract.ts';
import type { AppConfig } from './config/schema.ts';
import type { Devices } from './devices/devices.ts';
import type { Printing } from './printing/printing.ts';
import type { SelectedCashier } from './records/people.ts';
import type { SyncResult } from './records/result.ts';
import type { HealResult } from './shell/bridge.ts';
import type { Shell, ShellWindow } from './shell/shell.ts';
import type { LocalDatabase } from './store/database.ts';
import type { Uploads } from './sync/uploads/uploads.ts';

/**
 * Everything that the host's modules share. `build-host.ts` and `run.ts` create the modules one after the
 * other and put them into this object. A module registers its request handlers while it is created, and calls
 * other modules only later. So two modules can call each other without importing each other.
 *
 * Declare a module's parameter as `Pick<Host, …>` with the parts that the module uses. Then a test has to
 * build only these parts.
 */
export interface Host {
  readonly version: string;
  state: HostState;
  config: ConfigStore;
  shell: Shell;
  window: MainWindow;
  focus: FocusKeeper;
  telemetry: Telemetry;
  http: Http;
  time: ShopTime;
  database: LocalDatabase;
  link: Link;
  sync: Sync;
  uploads: Uploads;
  session: Session;
  printing: Printing;
  devices: Devices;
  /** Registers a module's handlers for bridge requests. Throws if a request already has a handler. */
  handle(handlers: RequestHandlers): void;
}

/** Who works at the till. Only `app/session/` changes these fields. */
export interface SignedInCashier {
  sessionId: string | null;
  /** The cashier to whom the session belongs. */
  currentCashierId: number | null;
  /** The store that requests to the server name in `X-Store-Id`. */
  currentStoreId: number | null;
  /**
   * The cashier whose PIN was checked, by the server or by the till. A session does not prove that, because a
   * saved session is used again after a restart.
   */
  checkedCashierId: number | null;
}

/** State that several modules read. Only the owners that are named at a field change it. */
export interface HostState extends Readonly<SignedInCashier> {
  /** Owner: link. Whether the server can be reached. `forceOffline` does not change it. */
  isOnline: boolean;
  /** Owner: link. A switch for tests: while it is on, the pages see the till offline. */
  forceOffline: boolean;
  /** Owner: uploads. Sales are being uploaded. */
  syncInProgress: boolean;
  /** Owner: sync. The full synchronisation after an outage is running. */
  backgroundSyncInProgress: boolean;
  /**
   * Owner: `app/sync/shop-work.ts`. How many functions now move data between server and database. The till
   * changes to another shop only when there are none.
   */
  shopWork: number;
  /** Owners: sync, session. When the last background or periodic synchronisation ended. */
  lastSyncTime: Date | null;
  /** Owners: start-up, sync, session. A time zone's name, or a text like "UTC+5". Null if unknown. */
  shopTimezone: string | null;
  /** What was done about a damaged database. Start-up sets it. Link reports it once and clears it. */
  pendingDbRecovery: Record<string, unknown> | null;
  /** Owner: printing. When the current print through the printer's driver began. 0 if there is none. */
  printingSince: number;
  /** Owners: printing, main window. The main window has lost the focus during the current print. */
  printLostFocus: boolean;
}

export function initialHostState(): HostState {
  return {
    isOnline: true,
    forceOffline: false,
    sessionId: null,
    currentCashierId: null,
    currentStoreId: null,
    checkedCashierId: null,
    syncInProgress: false,
    backgroundSyncInProgress: false,
    shopWork: 0,
    lastSyncTime: null,
    shopTimezone: null,
    pendingDbRecovery: null,
    printingSince: 0,
    printLostFocus: false,
  };
}

/** The thresholds are numbers of probes: after so many equal results the till goes online or offline. */
export const SYNC_SETTINGS = {
  checkIntervalMs: 10_000,
  connectionTimeoutMs: 3_000,
  offlineThreshold: 3,
  onlineThreshold: 3,
  recentOfflineMs: 120_000,
  reconnectSyncCooldownMs: 120_000,
  productsSyncIntervalMs: 120_000,
  salesHistoryDays: 7,
} as const;

/** `app/config/`: the only reader and writer of `config.json`. */
export interface ConfigStore {
  load(): AppConfig;
  /**
   * Replaces the whole file. Load the settings, change your own keys and save, without an `await` in between.
   * Otherwise you undo what another module has saved in the meantime.
   */
  save(config: AppConfig): boolean;
  clear(): boolean;
  isConfigured(): boolean;
  getSelectedCashier(): SelectedCashier | null;
  setSelectedCashier(cashier: SelectedCashier | null): void;
}

/** `app/shell/main-window.ts`: the main window and the page in it. */
export interface MainWindow {
  /** Null before the main window was created and after it was closed. */
  current(): ShellWindow | null;
  create(): Promise<void>;
  /** Opens the server's POS page through an address that signs this session in. */
  showServerPos(sessionId: string): void;
  isOnPosOfflinePage(): boolean;
  isMinimizedByCashier(): boolean;
  push<Name extends PushName>(name: Name, payload: PushPayload<Name>): void;
}

/** `app/shell/focus.ts`: brings the keyboard focus back to the main window and its page. */
export interface FocusKeeper {
  refocusMainWindow(): void;
  heal(
    trigger: 'keys' | 'print' | 'navigation',
    opts?: { keysProven?: boolean; force?: boolean },
  ): Promise<HealResult>;
}

/** `app/link/telemetry.ts`: sends events to the shop's support. Never throws and never waits. */
export interface Telemetry {
  trackDebugEvent(eventType: string, details?: Record<string, unknown>): void;
  trackSyncError(stage: string, endpoint: string, error: unknown): void;
  /**
   * Whether the current page can send events to the server. An event that must not get lost waits for this.
   */
  isHeard(): boolean;
}

export interface HttpOptions {
  method?: string;
  headers?: Record<string, string>;
  body?: string;
  timeout?: number;
  /** The answer's list with this name stays an `UnparsedList`, because it can be as long as the catalogue. */
  unparsedList?: string;
}

/**
 * The parsed JSON body for any HTTP status, or `raw` and `statusCode` if the body is not JSON. Check each
 * field before you use it: `app/server/answer.ts` has functions for that.
 */
// biome-ignore lint/suspicious/noExplicitAny: the server can send any field, so readers check them
export type ServerAnswer = Record<string, any>;

/** `app/server/http.ts`: the client for the shop's server. */
export interface Http {
  httpRequest(url: string, options?: HttpOptions): Promise<ServerAnswer>;
  abortInflightRequests(reason: string): void;
  isAbortedRequestError(error: unknown): boolean;
  /** `X-Shop-Code`, `X-Cashier-Token` and `X-Store-Id`. */
  shopHeaders(config: AppConfig): Record<string, string>;
}

/** `app/link/shop-time.ts`: dates in the shop's time zone. */
export interface ShopTime {
  parseUtcOffset(timezone: string | null | undefined): number;
  /** "DD.MM.YYYY, HH:MM:SS" in the shop's time zone. Null if there is no date. */
  formatDateWithTimezone(date: Date | null | undefined): string | null;
}

export interface ProbeResult {
  ok: boolean;
  wasOnline: boolean;
  transition: 'online' | 'offline' | null;
}

/** `app/link/`: finds out by probes whether the till is online, and starts or stops uploads and syncs. */
export interface Link {
  /**
   * Sends a probe and applies the shop's rules from its answer. False for every failure. The result does not
   * change `isOnline`.
   */
  checkConnection(): Promise<boolean>;
  /** Sends a probe whose result counts for `isOnline`. If a probe is already running, returns its result. */
  runConnProbe(): Promise<ProbeResult>;
  connForceState(ok: boolean): void;
  /** Starts the regular probes. The first one is sent after `SYNC_SETTINGS.checkIntervalMs`. */
  start(): void;
}

/** `app/sync/`: downloads lists from the server, and decides when. */
export interface Sync {
  syncProductsFromServer(): Promise<SyncResult>;
  smartSyncProducts(serverMark?: string | null): Promise<SyncResult>;
  syncStock(options?: { metaOnly?: boolean }): Promise<SyncResult>;
  syncStockIfNeeded(reason: string): Promise<SyncResult>;
  syncCashiersFromServer(): Promise<SyncResult>;
  syncCustomersFromServer(): Promise<SyncResult>;
  syncLoyaltyMembersFromServer(): Promise<SyncResult>;
  syncBankAccountsFromServer(): Promise<SyncResult>;
  syncQuickProductsFromServer(): Promise<SyncResult>;
  syncArticlesFromServer(): Promise<SyncResult>;
  syncShiftSalesFromServer(): Promise<SyncResult>;
  applySyncParams(raw: unknown): void;
  refMarksReset(reason: string): void;
  /** Call this when the server has booked a money record: debts and bonuses must be downloaded again. */
  refMarksDropMoney(): void;
  /**
   * Grows with each call of `refMarksDropMoney`. A list that was requested before such a call has old debts
   * and bonuses, so it must not be stored.
   */
  moneyEpoch(): number;
  /** Call this when a member's balance has changed, but no debt: bonuses must be downloaded again. */
  dropBonusMark(): void;
  /**
   * Grows with each call of `refMarksDropMoney` or `dropBonusMark`. A list of members that was requested
   * before such a call has old bonuses, so it must not be stored.
   */
  bonusEpoch(): number;
  backgroundSyncOnReconnect(): Promise<void>;
  startFastSalesSync(): Promise<void>;
  /**
   * Stops the uploads that `startFastSalesSync` repeats every few seconds. Called when the till goes offline.
   */
  stopFastSalesSync(): void;
  /** Starts the timers for uploads, stock and catalogue. */
  start(): void;
}

/** `app/session/`: who works at this till. */
export interface Session {
  /** Ends the cashier's session on the till and on the server, and forgets the PIN. */
  signOut(): Promise<void>;
  /**
   * Call this after a correct PIN: the cashier may then sell. The PIN stays in memory, so that the till can
   * sign the cashier in again by itself after an outage.
   */
  admit(cashierId: number, pin: string): void;
  /** Whether the selected cashier's PIN was checked. Without this check no POS page opens. */
  maySell(): boolean;
  /** Locks the till: the next POS page opens only after a PIN. The session on the server stays. */
  lock(): void;
  /** Sets the store that the next requests to the server name. */
  enterStore(storeId: number): void;
  /**
   * Asks the server whether the session in memory, or else the saved one, is still valid. Uses a valid saved
   * session, and deletes an invalid one. Returns true only if it was invalid.
   */
  checkSession(): Promise<boolean>;
  sessionOwnerMatchesSelectedCashier(): boolean;
  /**
   * Forgets the session in memory, so that no sale is sent in its cashier's name. The saved session stays.
   */
  dropSession(): void;
  attemptSilentRelogin(): Promise<boolean>;
  shouldOfferAutoSwitch(moment: {
    now: number;
    isOnline: boolean;
    hasSession: boolean;
    onOfflinePage: boolean;
    onlineSinceTs: number;
  }): boolean;
}
