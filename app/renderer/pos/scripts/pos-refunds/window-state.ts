import type { SaleIds } from '../../lib/local-refunds.ts';
import type { HistorySale } from '../pos-history/records.ts';
import type { RefundRow } from './sums.ts';

Object.assign(globalThis, { isProcessingRefund: false } satisfies Partial<typeof globalThis>);

/** The refund window's own copy of the sale. The history behind it may show another sale by now. */
export interface RefundedSale {
  /** The server's id, or the id of the row in the till's database. */
  id: number;
  names: SaleIds;
  /** True if the sale was read from the till's database. */
  isLocal: boolean;
  sale: HistorySale;
  rows: RefundRow[];
  /** A refund of these rows was sent and is unanswered. It can be sent again, but not changed. */
  isLocked?: boolean;
}

let openedSale: RefundedSale | null = null;

/** Null while the window is closed. */
export const saleInWindow = () => openedSale;

export function setSaleInWindow(sale: RefundedSale | null): void {
  openedSale = sale;
}

/** The rows that the cashier can change at this moment. */
export const editableRows = () =>
  openedSale && !openedSale.isLocked && !isProcessingRefund ? openedSale.rows : [];
