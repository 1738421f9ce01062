/**
 * What the scripts of the POS page share: global variables, listed below the script that owns them, and the
 * types of functions that a page may lack. The owner of a variable sets its first value while it loads.
 */

import type { CartLine } from '../../records/cart-line.ts';
import type { BankAccount, LoyaltyMember } from '../../records/people.ts';
import type { TimeRestriction } from '../../records/product.ts';
import type { ShopRules } from '../../records/shop-rules.ts';
import type { PrinterSettings, ReceiptSettings } from './lib/papers.ts';
import type {
  HistoryDebtPayment,
  HistoryLine,
  HistorySale,
  LocalSaleRow,
} from './scripts/pos-history/records.ts';
import type { ParkedEntry } from './scripts/pos-pending/shelf/parked-store.ts';

export type { CartLine };

/** The cashier's shift as the server sends it, or the till's local shift (`is_offline`). */
export interface CurrentShift {
  id: number;
  register_id?: number | null;
  register_name?: string | null;
  opened_at: string;
  opened_hours_ago?: number;
  expected_cash?: number;
  is_empty?: boolean;
  is_offline?: true;
  local_uid?: string | null;
  owner_cashier_id?: number | null;
  owner_name?: string;
  /** The cashier to whom the server has assigned the shift. */
  cashier_id?: number;
  cashier_name?: string;
  [key: string]: unknown;
}

/** The shop's rules. If a field is missing, the rule is off, or the code that reads it has a default. */
export type StoreSettings = Partial<ShopRules> & {
  /** Only the HTML of the online page contains the following fields. */
  quick_add_product_enabled?: boolean;
  pos_allow_price_edit?: boolean;
  pos_allow_discount?: boolean;
  pos_max_discount_percent?: number;
  pos_allow_cash_operations?: boolean;
  pos_auto_closing_cash?: boolean;
  pos_skip_salary_step?: boolean;
  pos_print_webkassa_receipt?: boolean;
  [rule: string]: unknown;
};

/** The signed-in cashier; `id` is 0 when there is none. */
export interface CurrentUser {
  id: number;
  username: string;
  full_name: string;
  display_name: string;
  name?: string;
  /** 0 when the register is not known. Don't use 1 for that, because 1 is the id of a real register. */
  register_id?: number;
}

/**
 * Parts of the page's behaviour that the server can switch off. Only `false`, `0`, "false" and "0" mean off.
 * If a name is missing, its behaviour is on.
 */
export type PosFlags = Record<string, unknown>;

export interface PaymentPurpose {
  id: number;
  name: string;
}

export type PaymentMethod = 'cash' | 'card' | 'mixed' | 'debt';
export type ToastKind = 'success' | 'error' | 'warning' | 'info';

declare global {
  // Set by the online page's document, or by pos-offline on the offline page. Test them with `typeof` before
  // you read them, because the offline page sets some of them late. Don't read them from `window`: the
  // document may declare them as constants, and `window` doesn't have constants.
  var storeSettings: StoreSettings | undefined;
  var currentUser: CurrentUser | undefined;
  var POS_RESTRICTIONS: TimeRestriction[] | undefined;
  var cashiersList: { id: number; name: string }[] | undefined;

  // Set by the online page's document only.
  var POS_REGISTER_ID: number | undefined;
  var POS_REGISTER_NAME: string | undefined;
  var POS_STORE_ID: number | undefined;
  var POS_STORE_NAME: string | undefined;
  var POS_STATIC_VERSION: string | undefined;
  var POS_SETTINGS_VERSION: string | undefined;
  /** The oldest version of the program that the server accepts. Empty if it accepts all. */
  var POS_MIN_CASHIER_VERSION: string | undefined;
  var currentShiftNumber: string | number | undefined;

  // pos-offline, on the offline page only.
  var isOfflineMode: true | undefined;
  /** Resolves when `currentUser` is the cashier who has signed in. */
  var offlineUserReady: Promise<void> | undefined;

  // pos-core
  var cart: CartLine[];
  /** -1 when no row is selected. */
  var selectedIndex: number;
  /** Set by pos-payment and pos-debt. */
  var paymentMethod: PaymentMethod;
  /** The timer that starts a search when the cashier stops typing. */
  var posSearchTimeout: ReturnType<typeof setTimeout> | undefined;
  /** Call `setOnlineStatus` to change it. */
  var isOnline: boolean;
  /** Only pos-shifts changes it. Null while no shift is known. */
  var currentShift: CurrentShift | null;
  var currentSellerId: number | null;
  var currentSellerName: string | null;
  /** The manual discounts in percent: for the whole receipt, and for single products by `discountIdOf`. */
  var cartDiscountPercent: number;
  var itemDiscounts: Record<number, number>;
  /** When a request last failed, in epoch milliseconds. pos-sale needs it for its statistics. */
  var posNetFailAt: number | undefined;
  var POS_FLAGS: PosFlags | undefined;
  var pendingUpdate: Record<string, unknown> | null;

  // pos-keys
  /** The characters of a scan that is being typed. */
  var _scannerBuffer: string;

  // pos-keyboard
  /** The text that the on-screen keyboard edits. Call `updateKeyboardPreview` after you have changed it. */
  var keyboardValue: string;
  var _vkTargetInputId: string;

  // pos-shifts
  var paymentPurposes: PaymentPurpose[];
  /** True while there is no shift to sell in. Then the payment window doesn't open. */
  var _shiftLockActive: boolean;

  // pos-search
  var localSearchMode: boolean;

  // pos-pricecheck
  var priceCheckMode: boolean;

  // pos-payment
  var currentPaymentInput: 'received' | 'mixedCash' | 'mixedCard';
  /**
   * The part of a mixed payment that the button "БЕЗ СДАЧИ" has filled in. It is calculated again when
   * bonuses change the total.
   */
  var _mixedExact: 'mixedCash' | 'mixedCard' | null;
  /**
   * The cash part of a mixed payment, as the cashier has typed it. After each digit of the card part, the
   * till may replace the cash part by the rest of the total. For the next digit it needs the typed sum again.
   */
  var _mixedNote: string;
  var _mixedCashManual: boolean;
  var _mixedCardManual: boolean;
  var bankAccounts: BankAccount[];
  var splitBankAccountsEnabled: boolean;
  var selectedBankAccountId: number | null;
  /** Null: the left part of a mixed payment is cash. */
  var selectedBankAccountIdLeft: number | null;

  // pos-sale
  var isProcessingSale: boolean;

  // pos-loyalty
  /** The member of the open receipt. */
  var loyaltyMember: LoyaltyMember | null;
  /** The bonuses that pay a part of the receipt. They are set only while the payment window is open. */
  var loyaltyBonusSpend: number;

  // pos-pending
  var pendingReceipts: ParkedEntry[];
  var pendingMax: number;
  /** The number of the parked receipt that is in the cart again. */
  var _restoredPendingNumber: string | null | undefined;
  var _restoredChainId: string | null | undefined;

  // pos-history
  var historyCurrentPage: number;
  var historyTotalPages: number;
  var historyTotalSales: number;
  var historyTotalAmount: number;
  /** YYYY-MM-DD, or null for the current shift. */
  var historySelectedDate: string | null;
  var historySearchQuery: string;
  /** The sales of this computer that the history list shows. */
  var offlineSalesCache: LocalSaleRow[];
  /** The sale's id on the server, or the id of its row in the local database. */
  var currentHistorySaleId: number | null;
  var currentHistorySaleData: HistorySale | null;
  /** True if the sale in the details was read from the local database. The server may have this sale, too. */
  var currentHistoryIsOfflineUnsynced: boolean;
  var currentDebtPaymentData: HistoryDebtPayment | null;
  var currentSaleItems: HistoryLine[];

  // pos-refunds
  var isProcessingRefund: boolean;

  // pos-debt
  var selectedCustomerForDebt: { id: number; name: string } | null | undefined;

  // pos-print
  var receiptSettings: ReceiptSettings;
  var printerSettings: PrinterSettings;

  // pos-webkassa-font
  var WK_RECEIPT_FONT_CSS: string | undefined;

  // pos-scanner-hw
  /** The name of the register in telemetry. Undefined until the host has answered. */
  var posScannerRegister: string | undefined;
  /** Speed of the last text in the search field that had three or more characters and ended with Enter. */
  var posLastInputBurst: { chars: number; perChar: number; at: number; scan: boolean } | undefined;

  // pos-sync
  /** True if this program is older than `POS_MIN_CASHIER_VERSION`. Undefined until the first check. */
  var _posBelowMinVersion: boolean | undefined;

  // pos-terminal
  var _posTerminalBusy: boolean | undefined;

  interface Window extends Scripts {
    /** The keys that came before the first script. The head of the offline page collects them. */
    earlyKeys?: KeyboardEvent[];
  }
}

/**
 * The functions that each script adds to `window`. `window.cdClear?.()` calls one only if the page has it.
 * Add a line for every new script.
 */
type Exports<Script> = Partial<Omit<Script, 'default'>>;
interface Scripts extends Exports<typeof import('./scripts/pos-core/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-connectivity/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-telemetry/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-admin-auth/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-shifts/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-cart/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-keys/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-quantity/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-keyboard/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-search/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-bundle/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-quick/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-variant-choice/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-pricecheck/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-discounts/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-payment/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-sale/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-loyalty/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-pending/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-print/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-escpos/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-history/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-refunds/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-debt/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-customer-display/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-scanner-hw/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-sync/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-terminal/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-delivery/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-supply-request/index.ts')> {}
interface Scripts extends Exports<typeof import('./scripts/pos-go-online/index.ts')> {}
