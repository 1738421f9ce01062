import type { AppConfig } from '../config/schema.ts';
import type {
  AdminAuth,
  BankAccount,
  Cashier,
  Customer,
  LocalShift,
  LoyaltyMember,
  LoyaltyRules,
  SelectedCashier,
} from '../records/people.ts';
import type { BundleItem, Product, ProductRow, TimeRestriction } from '../records/product.ts';
import type { IpcResult, ListResult, SingleResult, SyncResult } from '../records/result.ts';
import type {
  CancelledItem,
  DebtPayment,
  HeldReceipt,
  LocalSale,
  OfflineSale,
  OnlineSaleMirror,
  PriceCheck,
  RefundRecord,
  UnsyncedCounts,
  UnsyncedDebtPayment,
  UnsyncedSale,
} from '../records/sale.ts';
import type { DbInfo, DebugEvent, OnlineStatus } from '../records/status.ts';
import { ask, at, type BridgeObject, type CallOf, type PayloadOf, push } from './declare.ts';

/** A record whose fields only its two ends know; the area that builds them gives it a type of its own. */
type Loose = Record<string, unknown>;
type LooseResult = IpcResult & Loose;
/** Device modules answer `ok` in place of `success`. */
type DeviceResult = { ok: boolean; error?: string } & Loose;

export type PageName = 'setup' | 'loading' | 'select_cashier' | 'pin' | 'pos';

export type HealResult =
  | { skipped: 'no_window' | 'window_not_focused' | 'unknown' | 'already_focused' | 'throttled' }
  | { skipped: 'error'; error: string }
  | {
      trigger: string;
      stage: 'none' | 'focus' | 'webcontents' | 'blurfocus';
      healed: boolean;
      main_focused_before: boolean;
      main_focused_after: boolean | null;
      ms: number;
    };

export interface StoreSettings {
  pos_block_sale_without_stock: boolean;
  service_fee_enabled: boolean;
  service_fee_percent: number;
  service_fee_name: string;
  loyalty: LoyaltyRules | null;
  [key: string]: unknown;
}

const windowRequests = {
  'get-config': ask<() => AppConfig>(),
  'reset-config': ask<() => IpcResult>(),
  'navigate-to': ask<(page: PageName) => void>(),
  'toggle-fullscreen': ask<() => IpcResult>(),
  'minimize-window': ask<() => IpcResult>(),
  'get-app-version': ask<() => string>(),
  'set-zoom': ask<(factor: number) => IpcResult>(),
  'get-zoom': ask<() => number>(),
  'exit-app': ask<() => void>(),
  'restart-app': ask<() => void>(),
  'window:heal-focus': at('healWindowFocus', ask<(opts?: { trigger?: string }) => HealResult>([{}])),
};

const bindingRequests = {
  'test-connection':
    ask<
      (
        serverUrl: string,
        shopCode: string,
        token: string,
      ) => { success: boolean; message: string; shop_name: string; store_id: number }
    >(),
  'save-connection':
    ask<(serverUrl: string, shopCode: string, token: string, storeId?: number | null) => IpcResult>(),
  'get-cash-registers': ask<() => IpcResult & { registers?: { id: number; name: string }[] }>(),
  'save-cash-register': ask<(id: number, name: string) => IpcResult>(),
};

const sessionRequests = {
  'get-cashiers': ask<() => IpcResult & { cashiers?: Cashier[] }>(),
  login: ask<(cashierId: number, pin: string) => IpcResult & { session_id?: string; store_id?: number }>(),
  logout: ask<() => IpcResult>(),
  'get-selected-cashier': ask<() => SelectedCashier | null>(),
  'set-selected-cashier': ask<(cashier: SelectedCashier | null) => IpcResult>(),
  'get-last-online-cashier': ask<() => { cashier_id: number | null; cashier_name: string }>(),
  'clear-last-online-cashier': ask<() => IpcResult>(),
  'get-local-shift': ask<() => IpcResult & { shift: LocalShift | null }>(),
  'open-local-shift':
    ask<
      (payload: {
        cashier_id?: number | null;
        cashier_name?: string;
        cash_register_id?: number | null;
        opened_at?: string | null;
        server_shift_id?: number | null;
      }) => IpcResult & { shift?: LocalShift | null }
    >(),
  'close-local-shift': ask<() => IpcResult>(),
  'auto-online-go': ask<() => IpcResult>(),
};

const statusRequests = {
  'get-online-status': ask<() => OnlineStatus>(),
  'check-connection': ask<() => OnlineStatus>(),
  'conn-doubt': ask<(source: string) => { probed: boolean }>(),
  'toggle-force-offline': ask<() => { forceOffline: boolean; online: boolean }>(),
};

const catalogueRequests = {
  'init-database': ask<() => IpcResult>(),
  'get-db-info': ask<() => DbInfo>(),
  'get-store-settings': ask<() => StoreSettings>(),
  'get-category-restrictions': ask<() => TimeRestriction[]>(),
  'search-products-offline': ask<(query: string) => ListResult<'products', ProductRow>>(),
  'get-product-by-barcode-offline': ask<(barcode: string) => SingleResult<'product', ProductRow>>(),
  'get-bundle-items-offline': ask<(bundleId: number) => ListResult<'items', BundleItem>>(),
  'upsert-products-offline': ask<(products: Product[]) => IpcResult & { count?: number }>(),
  'get-quick-categories-offline':
    ask<(page?: number) => IpcResult & { categories: Loose[]; page: number; pages: number }>(),
  'get-quick-products-offline':
    ask<
      (categoryId: number, page?: number) => IpcResult & { items: ProductRow[]; page: number; pages: number }
    >(),
  'get-articles-offline':
    ask<
      (
        page?: number,
        query?: string,
      ) => IpcResult & { items: Loose[]; page: number; pages: number; total: number }
    >(),
  'get-article-variants-offline': ask<(articleId: number) => LooseResult>(),
  'get-offline-sales-history': ask<(limit?: number) => ListResult<'sales', LocalSale>>(),
  'get-offline-sales-history-by-product':
    ask<(query: string, limit?: number) => ListResult<'sales', LocalSale>>(),
  'get-offline-refunds': ask<() => ListResult<'refunds', RefundRecord>>(),
  'get-unsynced-sales': ask<() => ListResult<'sales', UnsyncedSale> & { count: number }>(),
};

const peopleRequests = {
  'sync-cashiers': ask<() => SyncResult>(),
  'get-cashiers-offline': ask<() => ListResult<'cashiers', Cashier>>(),
  'get-cashiers-count': ask<() => { count: number }>(),
  'verify-cashier-pin-offline': ask<(cashierId: number, pin: string) => IpcResult & { cashier?: Cashier }>(),
  'verify-admin-pin-offline':
    ask<
      (
        pin: string,
        actionType: string,
        details: unknown,
      ) => IpcResult & Partial<AdminAuth> & { message?: string }
    >(),
  'sync-customers': ask<() => SyncResult>(),
  'search-customers-offline': ask<(query: string) => ListResult<'customers', Customer>>(),
  'get-customer-by-id-offline': ask<(customerId: number) => SingleResult<'customer', Customer>>(),
  'get-customers-offline': ask<() => ListResult<'customers', Customer>>(),
  'get-customers-with-debt-offline': ask<() => ListResult<'customers', Customer>>(),
  'get-customers-count': ask<() => { count: number }>(),
  'sync-loyalty-members': ask<() => SyncResult>(),
  'search-loyalty-members-offline': ask<(query: string, limit?: number) => LoyaltyMember[]>(),
  'get-loyalty-member-by-code-offline': ask<(code: string) => LoyaltyMember | null>(),
  'get-loyalty-member-by-id-offline': ask<(id: number) => LoyaltyMember | null>(),
  'set-loyalty-member-balance-offline': ask<(id: number, balance: number) => IpcResult>(),
  'get-loyalty-members-count': ask<() => number>(),
  'sync-bank-accounts': ask<(accounts: BankAccount[]) => IpcResult & { count?: number }>(),
  'get-bank-accounts': ask<() => BankAccount[]>(),
  'save-pending-receipt-offline': ask<(receipt: HeldReceipt) => IpcResult & { id?: number }>(),
  'get-pending-receipts-offline': ask<() => ListResult<'receipts', HeldReceipt>>(),
  'get-pending-receipt-offline': ask<(id: number) => SingleResult<'receipt', HeldReceipt>>(),
  'delete-pending-receipt-offline': ask<(id: number) => IpcResult>(),
  'delete-pending-receipt-by-number-offline': ask<(receiptNumber: string) => IpcResult>(),
  'mark-pending-consumed-offline': ask<(id: number, reason: string) => IpcResult>(),
};

const syncRequests = {
  'sync-products': ask<() => SyncResult>(),
  'smart-sync-products': ask<() => SyncResult>(),
  'sync-stock': ask<() => SyncResult>(),
  'sync-quick-products': ask<() => SyncResult>(),
  'sync-shift-sales': ask<() => SyncResult>(),
  'force-sync-all': ask<() => IpcResult>(),
  'sync-offline-sales': ask<() => SyncResult>(),
  'sync-debt-payments': ask<() => SyncResult>(),
};

const recordRequests = {
  /** The receipt number is another one when the wanted one was taken. */
  'save-offline-sale':
    ask<(sale: OfflineSale) => IpcResult & { local_id?: number; receipt_number?: string }>(),
  'save-online-sale': ask<(sale: OnlineSaleMirror) => IpcResult>(),
  'save-offline-refund': ask<(refund: RefundRecord) => IpcResult>(),
  'save-offline-debt-payment': ask<(payment: DebtPayment) => IpcResult>(),
  'save-cancelled-item': ask<(item: CancelledItem) => IpcResult>(),
  'save-price-check': ask<(item: PriceCheck) => IpcResult>(),
  'update-product-stock': ask<(productId: number, delta: number) => IpcResult>(),
  'get-unsynced-count': ask<() => { count: number }>(),
  'get-all-unsynced-counts': ask<() => UnsyncedCounts>(),
  'get-unsynced-debt-payments': ask<() => ListResult<'payments', UnsyncedDebtPayment>>(),
  'get-unsynced-debt-payments-count': ask<() => { count: number }>(),
  'clear-synced-sales': ask<() => IpcResult>(),
};

const printRequests = {
  'get-printers': ask<() => unknown>(),
  'print-receipt': ask<(options: Loose) => LooseResult>(),
  'test-print': ask<(opts?: Loose) => LooseResult>(),
  'print:get-config': ask<() => LooseResult>(),
  'print:save-config': ask<(patch?: Loose) => LooseResult>([{}]),
  'printer:census': ask<(opts?: Loose) => LooseResult>([{}]),
  'printer:purge': ask<(opts?: Loose) => LooseResult>([{}]),
  'print:escpos-get': ask<() => LooseResult>(),
  'print:escpos-save': ask<(req?: Loose) => LooseResult>([{}]),
  'escpos:probe': ask<(opts?: Loose) => DeviceResult>([{}]),
  'escpos:print-doc': ask<(payload?: Loose) => DeviceResult>([{}]),
  'escpos:codepage-dump': ask<(opts?: Loose) => DeviceResult>([{}]),
  'escpos:raw': ask<(opts?: Loose) => DeviceResult>([{}]),
  'escpos:status': ask<() => DeviceResult>(),
};

const deviceRequests = {
  'customer-display:get-config': ask<() => DeviceResult>(),
  'customer-display:save-config': ask<(payload: Loose) => DeviceResult>(),
  'customer-display:list-ports': ask<() => DeviceResult>(),
  'customer-display:status': ask<() => DeviceResult>(),
  'customer-display:show-amount': ask<(value: number) => DeviceResult>(),
  'customer-display:show-text': ask<(text: string) => DeviceResult>(),
  'customer-display:clear': ask<() => DeviceResult>(),
  'customer-display:test': ask<(opts?: Loose) => DeviceResult>([{}]),
  'scanner:get-config': ask<() => DeviceResult>(),
  'scanner:save-config': ask<(payload?: Loose) => DeviceResult>([{}]),
  'scanner:status': ask<() => DeviceResult>(),
  'scanner:list-ports': ask<() => DeviceResult>(),
  'scanner:list-devices': ask<() => DeviceResult>(),
  'scanner:probe': ask<(opts?: Loose) => DeviceResult>([{}]),
  'scanner:find': ask<(opts?: Loose) => DeviceResult>([{}]),
  'terminal-request': ask<
    (terminal: Loose, path: string, params?: Loose | null, opts?: Loose | null) => DeviceResult
  >([null, null, null, null]),
  'terminal-raw-request': ask<(req?: Loose | null) => DeviceResult>([null]),
};

const updateRequests = {
  'check-for-updates': at('checkForAppUpdates', ask<() => LooseResult>()),
  'download-update': ask<(url: string, expectedSize?: number, expectedSha?: string) => LooseResult>(),
  'run-installer': ask<(filePath: string) => LooseResult>(),
  'auto-check-updates': ask<() => LooseResult>(),
  'check-renderer-update':
    ask<() => { hasUpdate: boolean; url?: string; size?: number; latestVersion?: string } & Loose>(),
  'download-renderer-update': ask<(url: string, version: string) => LooseResult>(),
};

const areas = [
  windowRequests,
  bindingRequests,
  sessionRequests,
  statusRequests,
  catalogueRequests,
  peopleRequests,
  syncRequests,
  recordRequests,
  printRequests,
  deviceRequests,
  updateRequests,
];

export type Requests = typeof windowRequests &
  typeof bindingRequests &
  typeof sessionRequests &
  typeof statusRequests &
  typeof catalogueRequests &
  typeof peopleRequests &
  typeof syncRequests &
  typeof recordRequests &
  typeof printRequests &
  typeof deviceRequests &
  typeof updateRequests;

/** Every request that a page can send, by its name. */
export const requests = join(areas) as Requests;

/** Every event that the host can push to the page shown in the main window. */
export const pushes = {
  'fullscreen-changed': push<boolean>(),
  'pos-debug-event': push<DebugEvent>(),
  'session-invalid': push<{ message: string }>(),
  'auto-online-check': push<void>(),
  'online-status-changed': push<OnlineStatus>(),
  'pos-ver': { ...push<Loose>(), single: true as const },
  'sync-complete': push<{ message?: string } & Loose>(),
  'sync-progress': push<{ stage: string } & Loose>(),
  'print-queue-problem': at('printer.onQueueProblem', push<Loose>()),
  'scanner:code': push<Loose>(),
  'download-progress': push<Loose>(),
  'update-available': push<Loose>(),
  'renderer-download-progress': push<number>(),
};
export type Pushes = typeof pushes;

export type RequestName = keyof Requests;
export type PushName = keyof Pushes;
export type Payload<Name extends PushName> = PayloadOf<Pushes[Name]>;

/** What a module registers: its part of the requests, answered at once or by a promise. */
export type Handlers = {
  [Name in RequestName]?: CallOf<Requests[Name]> extends (...args: infer Args) => infer Answer
    ? (...args: Args) => Answer | Promise<Answer>
    : never;
};

/** `window.DesktopBridge` of every page in the main window; absent in the browser edition. */
export type DesktopBridge = BridgeObject<Requests, Pushes>;

function join(parts: object[]): object {
  const all: Record<string, unknown> = {};
  for (const part of parts) {
    for (const [name, how] of Object.entries(part)) {
      if (name in all) throw new Error(`The bridge request "${name}" is declared twice`);
      all[name] = how;
    }
  }
  return all;
}
