/** The first values of the shared variables that belong to this script. */
Object.assign(globalThis, {
  historyCurrentPage: 1,
  historyTotalPages: 1,
  historyTotalSales: 0,
  historyTotalAmount: 0,
  historySelectedDate: null,
  historySearchQuery: '',
  offlineSalesCache: [],
  currentHistorySaleId: null,
  currentHistorySaleData: null,
  currentHistoryIsOfflineUnsynced: false,
  currentDebtPaymentData: null,
  currentSaleItems: [],
} satisfies Partial<typeof globalThis>);
