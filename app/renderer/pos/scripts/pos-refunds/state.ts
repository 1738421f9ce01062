import type { SaleNames } from '../../lib/refunded.ts';
import type { HistorySale } from '../pos-history/records.ts';
import type { RefundRow } from './sums.ts';

Object.assign(globalThis, { isProcessingRefund: false } satisfies Partial<typeof globalThis>);

/** The window's own copy of the sale: the card behind it may show another one by now. */
export interface RefundedSale {
  /** The server's id, or the row of this computer's database. */
  id: number;
  names: SaleNames;
  /** It was read from this computer. */
  isLocal: boolean;
  sale: HistorySale;
  rows: RefundRow[];
  /** A refund of these rows went out and got no answer: they may be sent again, but not changed. */
  isLocked?: boolean;
}

let opened: RefundedSale | null = null;

/** Null while the window is closed. */
export const saleInWindow = () => opened;

export function putIntoWindow(sale: RefundedSale | null): void {
  opened = sale;
}

/** The rows as far as the cashier may change them just now. */
export const editableRows = () => (opened && !opened.isLocked && !isProcessingRefund ? opened.rows : []);
