import type { SaleIds } from '../../lib/local-refunds.ts';
import type { HistorySale } from '../pos-history/records.ts';
import type { RefundRow } from './sums.ts';

Object.assign(globalThis, { isProcessingRefund: false } satisfies Partial<typeof globalThis>);

/** The window's own copy of the sale: the card behind it may show another one by now. */
export interface RefundedSale {
  /** The server's id, or the row of this computer's database. */
  id: number;
  names: SaleIds;
  /** It was read from this computer. */
  isLocal: boolean;
  sale: HistorySale;
  rows: RefundRow[];
  /** A refund of these rows went out and got no answer: they may be sent again, but not changed. */
  isLocked?: boolean;
}

let openedSale: RefundedSale | null = null;

/** Null while the window is closed. */
export const saleInWindow = () => openedSale;

export function setSaleInWindow(sale: RefundedSale | null): void {
  openedSale = sale;
}

/** The rows as far as the cashier may change them just now. */
export const editableRows = () =>
  openedSale && !openedSale.isLocked && !isProcessingRefund ? openedSale.rows : [];
