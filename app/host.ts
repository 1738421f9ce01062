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
 * Everything that the host's modules share. `run.ts` and `build-host.ts` fill it, one module after the other; a module gets
 * the whole object, registers its handlers while it is made, and calls its neighbours only later. That is
 * how modules that need each other in a circle find each other without importing each other.
 *
 * A module's tests build only the part that it uses: take `Pick<Host, …>` as the parameter's type.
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
  /** Registers a module's part of the bridge; refuses a request that already has a handler. */
  addHandlers(handlers: RequestHandlers): void;
}

/** Who works at the till. Only `app/session/` writes it. */
export interface SignedInCashier {
  sessionId: string | null;
  /** The session's owner. */
  currentCashierId: number | null;
  /** The store that the shop headers name. */
  currentStoreId: number | null;
  /** Whose PIN was checked, by the server or by the till. A session alone proves nothing: it outlives a restart. */
  checkedCashierId: number | null;
}

/** Facts that several modules read. Each has one owner, the only one who writes it. */
export interface HostState extends Readonly<SignedInCashier> {
  /** Owner: link. The automaton's state, not what a forced-offline page sees. */
  isOnline: boolean;
  /** Owner: link. A switch for tests. */
  forceOffline: boolean;
  /** Owner: uploads. A sales upload is under way. */
  syncInProgress: boolean;
  /** Owner: sync. */
  backgroundSyncInProgress: boolean;
  /** Writer: `app/sync/shop-work.ts`. What is under way between the shop's server and its database. */
  shopWorkCount: number;
  /** Owner: sync. When the last background or periodic synchronisation ended. */
  lastSyncTime: Date | null;
  /** Owners: start-up, catalogue sync. A zone name or "UTC+5"; null while none is known. */
  shopTimezone: string | null;
  /** Owner: start-up; link reports it once and clears it. */
  pendingDbRecovery: Record<string, unknown> | null;
  /** Owner: receipt printing. When the driver print under way began, 0 when there is none. */
  printingSince: number;
  /** Owners: receipt printing, main window. */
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
    shopWorkCount: 0,
    lastSyncTime: null,
    shopTimezone: null,
    pendingDbRecovery: null,
    printingSince: 0,
    printLostFocus: false,
  };
}

/** Numbers that the host's synchronisation goes by. */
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
  /** Writes the object whole. Load, change your own keys and save without a wait in between. */
  save(config: AppConfig): boolean;
  clear(): boolean;
  isConfigured(): boolean;
  getSelectedCashier(): SelectedCashier | null;
  setSelectedCashier(cashier: SelectedCashier | null): void;
}

/** `app/shell/main-window.ts`: the one window, and which page stands in it. */
export interface MainWindow {
  /** The window, or null before it was made and after it was closed. */
  current(): ShellWindow | null;
  create(): Promise<void>;
  /** Opens the server's POS page through its sign-in redirect. */
  showServerPos(sessionId: string): void;
  isOnPosOfflinePage(): boolean;
  isMinimizedByCashier(): boolean;
  push<Name extends PushName>(name: Name, payload: PushPayload<Name>): void;
}

/** `app/shell/focus.ts` */
export interface FocusKeeper {
  refocusMainWindow(): void;
  heal(
    trigger: 'keys' | 'print' | 'navigation',
    opts?: { keysProven?: boolean; force?: boolean },
  ): Promise<HealResult>;
}

/** `app/link/telemetry.ts`: events for the shop's support. Never fails, never waits. */
export interface Telemetry {
  trackDebugEvent(eventType: string, details?: Record<string, unknown>): void;
  trackSyncError(stage: string, endpoint: string, error: unknown): void;
  /** Whether the page shown passes events on. What must not be lost waits until one does. */
  isHeard(): boolean;
}

export interface HttpOptions {
  method?: string;
  headers?: Record<string, string>;
  body?: string;
  timeout?: number;
  /** The answer's list of this name comes as an `UnparsedList`: it can be as long as the catalogue. */
  unparsedList?: string;
}

/**
 * A server's answer: the parsed JSON body for any status, or `raw` and `statusCode` when the body is no
 * JSON. Nothing in it is certain; `app/server/answer.ts` has the tests that callers need.
 */
// biome-ignore lint/suspicious/noExplicitAny: fields of another program's answer, tested where they are read
export type ServerAnswer = Record<string, any>;

/** `app/server/http.ts`: the one client for the shop server. */
export interface Http {
  httpRequest(url: string, options?: HttpOptions): Promise<ServerAnswer>;
  abortInflightRequests(reason: string): void;
  isAbortedRequestError(error: unknown): boolean;
  /** `X-Shop-Code`, `X-Cashier-Token` and `X-Store-Id`. */
  shopHeaders(config: AppConfig): Record<string, string>;
}

/** `app/link/shop-time.ts` */
export interface ShopTime {
  parseUtcOffset(timezone: string | null | undefined): number;
  /** "DD.MM.YYYY, HH:MM:SS" in the shop's time; null for no date. */
  formatDateWithTimezone(date: Date | null | undefined): string | null;
}

export interface ProbeResult {
  ok: boolean;
  wasOnline: boolean;
  transition: 'online' | 'offline' | null;
}

/** `app/link/`: the connect probe, the automaton that decides online or offline, and its transitions. */
export interface Link {
  /** One probe with all that its answer brings; false for every failure. */
  checkConnection(): Promise<boolean>;
  /** One probe that counts, or the one already under way. */
  runConnProbe(): Promise<ProbeResult>;
  connForceState(ok: boolean): void;
  /** Arms the loop: first probe after the ordinary step. */
  start(): void;
}

/** `app/sync/`: what comes down from the shop server, and when. */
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
  refMarksDropMoney(): void;
  /** Grows with each of those drops: a list that was asked for before one shows old debts. */
  moneyEpoch(): number;
  dropBonusMark(): void;
  /** Grows with each of both drops. A list of members that was requested before shows old bonuses. */
  bonusEpoch(): number;
  backgroundSyncOnReconnect(): Promise<void>;
  startFastSalesSync(): Promise<void>;
  /** Going offline ends the fast loop at once. */
  stopFastSalesSync(): void;
  /** Arms the upload, stock and catalogue timers. */
  start(): void;
}

/** `app/session/`: who works at this till. */
export interface Session {
  /** Ends the cashier's session, here and on the server, and forgets her PIN. */
  signOut(): Promise<void>;
  /** A PIN was right: its cashier may sell, and it stays in memory for the silent sign-in after an outage. */
  admit(cashierId: number, pin: string): void;
  /** Whether the chosen cashier's PIN was checked. No POS page opens without. */
  maySell(): boolean;
  /** The till is free for anybody: the next POS page needs a PIN again. The session stays. */
  lock(): void;
  /** The store that the server has named for this till. */
  enterStore(storeId: number): void;
  /** Asks the server about the session in memory or the saved one; true when it declared it ended. */
  checkSession(): Promise<boolean>;
  sessionOwnerMatchesSelectedCashier(): boolean;
  /** In memory only: sales must not go out under this session's name. */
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
