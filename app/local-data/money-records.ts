import type { Handlers } from '../bridge/contract.ts';
import type { Host } from '../host.ts';
import { guarded, list, single, valueOr } from './answers.ts';

/**
 * Sales, refunds and repayments that the server does not have yet. `success` means that the record is on
 * the disk, however busy a synchronisation keeps the database: the page prints the receipt on it.
 */
export function moneyRecordHandlers(host: Pick<Host, 'database' | 'sync'>): Handlers {
  /** Stock figures that could not follow are no reason to have the cashier ring up the same goods again. */
  function withStockLogged<Answer extends { stock_error?: string }>({ stock_error, ...answer }: Answer) {
    if (stock_error) console.error('Чек сохранён, но остатки не обновлены:', stock_error);
    return answer;
  }

  /**
   * The database's thread may die with a save under way, stored or not. Asked again it knows the record by
   * its own number, so the cashier neither reads of a failure that was none nor pays a refund out twice.
   */
  const surely = <Answer>(save: () => Promise<Answer>) => save().catch(save);

  return {
    'save-offline-sale': (sale) =>
      guarded(async () => withStockLogged(await surely(() => host.database.saveSaleWithStock(sale)))),

    'save-offline-refund': (refund) =>
      guarded(async () => withStockLogged(await surely(() => host.database.saveRefundWithStock(refund)))),

    'save-offline-debt-payment': (payment) =>
      guarded(() => surely(() => host.database.saveOfflineDebtPayment(payment))),

    'keep-sale-under-way': (kept) => guarded(() => host.database.keepSaleUnderWay(kept)),

    'get-sale-under-way': () => single('kept', () => host.database.getSaleUnderWay()),

    'keep-terminal-notes': (name, notes) => guarded(() => host.database.keepTerminalNotes(name, notes)),

    'get-terminal-notes': (name) => single('notes', () => host.database.getTerminalNotes(name)),

    'save-online-sale'(sale) {
      // A list of customers that is under way does not know this debt.
      if (sale?.debt_amount) host.sync.refMarksDropMoney();
      return guarded(() => host.database.saveOnlineSale(sale));
    },

    'save-cancelled-item': (item) => guarded(() => host.database.saveCancelledItem(item)),

    'save-price-check': (item) => guarded(() => host.database.savePriceCheck(item)),

    'update-product-stock': (productId, delta) =>
      guarded(() => host.database.updateProductStock(productId, delta)),

    'clear-synced-sales': () => guarded(() => host.database.clearSyncedSales()),

    'get-offline-sales-history': (limit) => list('sales', () => host.database.getSalesHistory(limit || 50)),

    'get-offline-sales-history-by-product': (query, limit) =>
      list('sales', () => host.database.getSalesHistoryByProduct(query, limit || 500)),

    'search-offline-sales-history': (query, limit) =>
      list('sales', () => host.database.searchSalesHistory(query, limit || 500)),

    'get-offline-sale': (id) => single('sale', () => host.database.getLocalSale(id)),

    'get-offline-refunds': () => list('refunds', () => host.database.getOfflineRefunds()),

    async 'get-unsynced-sales'() {
      const answer = await list('sales', () => host.database.getUnsyncedSales());
      // After the reading, which is what sets a record aside.
      const set_aside = await valueOr(() => host.database.countSetAside(), 0);
      return { ...answer, count: answer.sales.length, ...(set_aside > 0 && { set_aside }) };
    },

    'get-unsynced-debt-payments': () => list('payments', () => host.database.getUnsyncedDebtPayments()),

    // A count that can't be read fails the call: 0 would tell the page that nothing is left to send.
    'get-unsynced-count': async () => ({ count: await host.database.getUnsyncedCount() }),

    'get-unsynced-debt-payments-count': async () => ({
      count: await host.database.getUnsyncedDebtPaymentsCount(),
    }),

    'get-all-unsynced-counts': () => host.database.getAllUnsyncedCounts(),
  };
}
