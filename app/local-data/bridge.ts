import { ask, join } from '../bridge/declare.ts';
import type { AdminAuth, BankAccount, Cashier, Customer, LoyaltyMember } from '../records/people.ts';
import type {
  ArticleCard,
  ArticleSummary,
  BundleItem,
  PartOfProduct,
  ProductRow,
  QuickCategory,
  TimeRestriction,
} from '../records/product.ts';
import type { IpcResult, ListResult, Loose, SingleResult, SyncResult } from '../records/result.ts';
import type {
  CancelledItem,
  DebtPayment,
  HeldReceipt,
  ListedSale,
  LocalSale,
  OfflineSale,
  OnlineSaleMirror,
  PriceCheck,
  RefundRecord,
  UnsyncedCounts,
  UnsyncedDebtPayment,
  UnsyncedSale,
} from '../records/sale.ts';
import type { ShopRules } from '../records/shop-rules.ts';
import type { DbInfo } from '../records/status.ts';

const catalogueRequests = {
  'init-database': ask<() => IpcResult>(),
  'get-db-info': ask<() => DbInfo>(),
  'get-store-settings': ask<() => ShopRules>(),
  'get-category-restrictions': ask<() => TimeRestriction[]>(),
  'search-products-offline': ask<(query: string) => ListResult<'products', ProductRow>>(),
  'get-product-by-barcode-offline': ask<(barcode: string) => SingleResult<'product', ProductRow>>(),
  'get-product-by-id-offline': ask<(id: number) => SingleResult<'product', ProductRow>>(),
  'get-bundle-items-offline': ask<(bundleId: number) => ListResult<'items', BundleItem>>(),
  'upsert-products-offline': ask<(products: PartOfProduct[]) => IpcResult & { count?: number }>(),
  'get-quick-categories-offline':
    ask<(page?: number) => IpcResult & { categories: QuickCategory[]; page: number; pages: number }>(),
  'get-quick-products-offline':
    ask<
      (categoryId: number, page?: number) => IpcResult & { items: ProductRow[]; page: number; pages: number }
    >(),
  'get-articles-offline':
    ask<
      (
        page?: number,
        query?: string,
      ) => IpcResult & { items: ArticleSummary[]; page: number; pages: number; total: number }
    >(),
  'get-article-variants-offline': ask<(articleId: number) => IpcResult & Partial<ArticleCard>>(),
  'get-offline-sales-history': ask<(limit?: number) => ListResult<'sales', LocalSale>>(),
  'get-offline-sales-history-by-product':
    ask<(query: string, limit?: number) => ListResult<'sales', LocalSale>>(),
  /** By goods or by a part of the number, else all; newest first. The lines would take longer than the search. */
  'search-offline-sales-history': ask<(query: string, limit?: number) => ListResult<'sales', ListedSale>>(),
  'get-offline-sale': ask<(id: number) => SingleResult<'sale', LocalSale>>(),
  'get-offline-refunds': ask<() => ListResult<'refunds', RefundRecord>>(),
  'get-unsynced-sales':
    ask<() => ListResult<'sales', UnsyncedSale> & { count: number; set_aside?: number }>(),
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

const recordRequests = {
  /** The receipt number is another one when the wanted one was taken. */
  'save-offline-sale':
    ask<(sale: OfflineSale) => IpcResult & { local_id?: number; receipt_number?: string }>(),
  /** What the page is selling, in the page's own shape, for the page that comes after it. Null: nothing. */
  'keep-sale-under-way': ask<(kept: Loose | null) => IpcResult>(),
  'get-sale-under-way': ask<() => SingleResult<'kept', Loose>>(),
  'keep-terminal-notes': ask<(name: string, notes: Loose[]) => IpcResult>(),
  'get-terminal-notes': ask<(name: string) => SingleResult<'notes', Loose[]>>(),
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

export const localDataRequests = join(catalogueRequests, peopleRequests, recordRequests);
