import type { RequestHandlers } from '../bridge/contract.ts';
import type { Host } from '../host.ts';
import { listAnswer, singleAnswer, valueOrDefault, withErrorAnswer } from './answers.ts';

/**
 * Handles requests for sales, refunds and repayments in the local database. `success` means that the record
 * is on the disk, even if a sync is running at the same time. The page prints the receipt only then.
 */
export function moneyRecordHandlers(host: Pick<Host, 'database' | 'sync'>): RequestHandlers {
  /**
   * The record is stored, and only the stock could not be changed. The page must not see this as an error,
   * because the cashier would then enter the same sale again.
   */
  function logAndDropStockError<Answer extends { stock_error?: string }>({ stock_error, ...answer }: Answer) {
    if (stock_error) console.error('Чек сохранён, но остатки не обновлены:', stock_error);
    return answer;
  }

  /**
   * If the database fails, tries once more. Its thread may crash after it has stored a record. The database
   * recognises a record that it already has, so nothing is stored twice. Without the second try, the cashier
   * would see an error and might pay out a refund twice. Reading the notes needs it, too: after an error, the
   * page would take the notes for empty and overwrite them.
   */
  const tryTwice = <Answer>(work: () => Promise<Answer>) => work().catch(work);

  return {
    'save-offline-sale': (sale) =>
      withErrorAnswer(async () =>
        logAndDropStockError(await tryTwice(() => host.database.saveSaleWithStock(sale))),
      ),

    'save-offline-refund': (refund) =>
      withErrorAnswer(async () =>
        logAndDropStockError(await tryTwice(() => host.database.saveRefundWithStock(refund))),
      ),

    'save-offline-debt-payment': (payment) =>
      withErrorAnswer(() => tryTwice(() => host.database.saveOfflineDebtPayment(payment))),

    'keep-sale-under-way': (kept) => withErrorAnswer(() => host.database.keepSaleUnderWay(kept)),

    'get-sale-under-way': () => singleAnswer('kept', () => tryTwice(() => host.database.getSaleUnderWay())),

    'keep-terminal-notes': (name, notes) =>
      withErrorAnswer(() => host.database.keepTerminalNotes(name, notes)),

    'get-terminal-notes': (name) =>
      singleAnswer('notes', () => tryTwice(() => host.database.getTerminalNotes(name))),

    'save-online-sale'(sale) {
      // A list of customers that is being downloaded may lack this debt, so it must not be stored.
      if (sale?.debt_amount) host.sync.refMarksDropMoney();
      return withErrorAnswer(() => host.database.saveOnlineSale(sale));
    },

    'save-cancelled-item': (item) => withErrorAnswer(() => host.database.saveCancelledItem(item)),

    'save-price-check': (item) => withErrorAnswer(() => host.database.savePriceCheck(item)),

    'update-product-stock': (productId, delta) =>
      withErrorAnswer(() => host.database.updateProductStock(productId, delta)),

    'clear-synced-sales': () => withErrorAnswer(() => host.database.clearSyncedSales()),

    'get-offline-sales-history': (limit) =>
      listAnswer('sales', () => host.database.getSalesHistory(limit || 50)),

    'get-offline-sales-history-by-product': (query, limit) =>
      listAnswer('sales', () => host.database.getSalesHistoryByProduct(query, limit || 500)),

    'search-offline-sales-history': (query, limit) =>
      listAnswer('sales', () => host.database.searchSalesHistory(query, limit || 500)),

    'get-offline-sale': (id) => singleAnswer('sale', () => host.database.getLocalSale(id)),

    'get-offline-refunds': () => listAnswer('refunds', () => host.database.getOfflineRefunds()),

    async 'get-unsynced-sales'() {
      const answer = await listAnswer('sales', () => host.database.getUnsyncedSales());
      // Count the unreadable records only now, because they are found while the sales are read.
      const set_aside = await valueOrDefault(() => host.database.countSetAside(), 0);
      return { ...answer, count: answer.sales.length, ...(set_aside > 0 && { set_aside }) };
    },

    'get-unsynced-debt-payments': () => listAnswer('payments', () => host.database.getUnsyncedDebtPayments()),

    // If the count can't be read, the request fails. A 0 would tell the page that everything is sent.
    'get-unsynced-count': async () => ({ count: await host.database.getUnsyncedCount() }),

    'get-unsynced-debt-payments-count': async () => ({
      count: await host.database.getUnsyncedDebtPaymentsCount(),
    }),

    'get-all-unsynced-counts': () => host.database.getAllUnsyncedCounts(),
  };
}
