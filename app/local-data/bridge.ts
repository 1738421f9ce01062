import { declareRequest, mergeDeclarations } from '../bridge/declare.ts';
import type { AdminAuth, BankAccount, Cashier, Customer, LoyaltyMember } from '../records/people.ts';
import type {
  ArticleCard,
  ArticleSummary,
  BundleItem,
  PartialProduct,
  ProductRow,
  QuickCategory,
  TimeRestriction,
} from '../records/product.ts';
import type { IpcResult, ListResult, SingleResult, SyncResult, UnknownRecord } from '../records/result.ts';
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
  'init-database': declareRequest<() => IpcResult>(),
  'get-db-info': declareRequest<() => DbInfo>(),
  'get-store-settings': declareRequest<() => ShopRules>(),
  'get-category-restrictions': declareRequest<() => TimeRestriction[]>(),
  'search-products-offline': declareRequest<(query: string) => ListResult<'products', ProductRow>>(),
  'get-product-by-barcode-offline':
    declareRequest<(barcode: string) => SingleResult<'product', ProductRow>>(),
  'get-product-by-id-offline': declareRequest<(id: number) => SingleResult<'product', ProductRow>>(),
  'get-bundle-items-offline': declareRequest<(bundleId: number) => ListResult<'items', BundleItem>>(),
  'upsert-products-offline': declareRequest<(products: PartialProduct[]) => IpcResult & { count?: number }>(),
  'get-quick-categories-offline':
    declareRequest<
      (page?: number) => IpcResult & { categories: QuickCategory[]; page: number; pages: number }
    >(),
  'get-quick-products-offline':
    declareRequest<
      (categoryId: number, page?: number) => IpcResult & { items: ProductRow[]; page: number; pages: number }
    >(),
  'get-articles-offline':
    declareRequest<
      (
        page?: number,
        query?: string,
      ) => IpcResult & { items: ArticleSummary[]; page: number; pages: number; total: number }
    >(),
  'get-article-variants-offline': declareRequest<(articleId: number) => IpcResult & Partial<ArticleCard>>(),
  'get-offline-sales-history': declareRequest<(limit?: number) => ListResult<'sales', LocalSale>>(),
  'get-offline-sales-history-by-product':
    declareRequest<(query: string, limit?: number) => ListResult<'sales', LocalSale>>(),
  /**
   * Finds sales by a product or by a part of the receipt number, newest first. An empty text finds all. The
   * answer has no lines, because sending them would take longer than the search.
   */
  'search-offline-sales-history':
    declareRequest<(query: string, limit?: number) => ListResult<'sales', ListedSale>>(),
  'get-offline-sale': declareRequest<(id: number) => SingleResult<'sale', LocalSale>>(),
  'get-offline-refunds': declareRequest<() => ListResult<'refunds', RefundRecord>>(),
  'get-unsynced-sales':
    declareRequest<() => ListResult<'sales', UnsyncedSale> & { count: number; set_aside?: number }>(),
};

const peopleRequests = {
  'sync-cashiers': declareRequest<() => SyncResult>(),
  'get-cashiers-offline': declareRequest<() => ListResult<'cashiers', Cashier>>(),
  'get-cashiers-count': declareRequest<() => { count: number }>(),
  'verify-cashier-pin-offline':
    declareRequest<
      (
        cashierId: number,
        pin: string,
        // `obstacle`: why this cashier may not sign in now, whatever the PIN is.
      ) => IpcResult & { cashier?: Cashier; obstacle?: string }
    >(),
  'verify-admin-pin-offline':
    declareRequest<
      (
        pin: string,
        actionType: string,
        details: unknown,
      ) => IpcResult & Partial<AdminAuth> & { message?: string }
    >(),
  'sync-customers': declareRequest<() => SyncResult>(),
  'search-customers-offline': declareRequest<(query: string) => ListResult<'customers', Customer>>(),
  'get-customer-by-id-offline': declareRequest<(customerId: number) => SingleResult<'customer', Customer>>(),
  'get-customers-offline': declareRequest<() => ListResult<'customers', Customer>>(),
  'get-customers-with-debt-offline': declareRequest<() => ListResult<'customers', Customer>>(),
  'get-customers-count': declareRequest<() => { count: number }>(),
  'sync-loyalty-members': declareRequest<() => SyncResult>(),
  'search-loyalty-members-offline': declareRequest<(query: string, limit?: number) => LoyaltyMember[]>(),
  'get-loyalty-member-by-code-offline': declareRequest<(code: string) => LoyaltyMember | null>(),
  'get-loyalty-member-by-id-offline': declareRequest<(id: number) => LoyaltyMember | null>(),
  'set-loyalty-member-balance-offline': declareRequest<(id: number, balance: number) => IpcResult>(),
  'get-loyalty-members-count': declareRequest<() => number>(),
  'sync-bank-accounts': declareRequest<(accounts: BankAccount[]) => IpcResult & { count?: number }>(),
  'get-bank-accounts': declareRequest<() => BankAccount[]>(),
  'save-pending-receipt-offline': declareRequest<(receipt: HeldReceipt) => IpcResult & { id?: number }>(),
  'get-pending-receipts-offline': declareRequest<() => ListResult<'receipts', HeldReceipt>>(),
  'get-pending-receipt-offline': declareRequest<(id: number) => SingleResult<'receipt', HeldReceipt>>(),
  'delete-pending-receipt-offline': declareRequest<(id: number) => IpcResult>(),
  'delete-pending-receipt-by-number-offline': declareRequest<(receiptNumber: string) => IpcResult>(),
  'mark-pending-consumed-offline': declareRequest<(id: number, reason: string) => IpcResult>(),
};

const recordRequests = {
  /** The answer has another receipt number if the wanted one was already used. */
  'save-offline-sale':
    declareRequest<(sale: OfflineSale) => IpcResult & { local_id?: number; receipt_number?: string }>(),
  /**
   * Stores the sale that the page has begun to record. If the page crashes, the next page can finish the
   * sale. The page decides what this note contains. `null` deletes the note.
   */
  'keep-sale-under-way': declareRequest<(kept: UnknownRecord | null) => IpcResult>(),
  'get-sale-under-way': declareRequest<() => SingleResult<'kept', UnknownRecord>>(),
  'keep-terminal-notes': declareRequest<(name: string, notes: UnknownRecord[]) => IpcResult>(),
  'get-terminal-notes': declareRequest<(name: string) => SingleResult<'notes', UnknownRecord[]>>(),
  'save-online-sale': declareRequest<(sale: OnlineSaleMirror) => IpcResult>(),
  /** The answer has another `local_id` if the wanted one was already used. */
  'save-offline-refund': declareRequest<(refund: RefundRecord) => IpcResult & { local_id?: string }>(),
  'save-offline-debt-payment': declareRequest<(payment: DebtPayment) => IpcResult>(),
  'save-cancelled-item': declareRequest<(item: CancelledItem) => IpcResult>(),
  'save-price-check': declareRequest<(item: PriceCheck) => IpcResult>(),
  'update-product-stock': declareRequest<(productId: number, delta: number) => IpcResult>(),
  'get-unsynced-count': declareRequest<() => { count: number }>(),
  'get-all-unsynced-counts': declareRequest<() => UnsyncedCounts>(),
  'get-unsynced-debt-payments': declareRequest<() => ListResult<'payments', UnsyncedDebtPayment>>(),
  'get-unsynced-debt-payments-count': declareRequest<() => { count: number }>(),
  'clear-synced-sales': declareRequest<() => IpcResult>(),
};

export const localDataRequests = mergeDeclarations(catalogueRequests, peopleRequests, recordRequests);
