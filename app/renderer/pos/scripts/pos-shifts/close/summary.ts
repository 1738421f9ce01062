import type { CurrentShift } from '../../../globals.ts';

/** The closed shift: what the page knew of it, with the server's own figures over it. Money is in tenge. */
export interface ShiftCloseSummary extends CurrentShift {
  closed_at: string;
  /** Handed in by the cashier. */
  closing_cash: number;
  /** Handed in less expected: below zero money is missing. */
  cash_difference?: number;
  sales_count?: number;
  /** Of all kinds of payment, before refunds. */
  total_sales?: number;
  total_refunds?: number;
  sales_cash?: number;
  sales_card?: number;
  sales_debt?: number;
  sales_by_bank?: Record<string, { count: number; total: number }>;
  opening_cash?: number;
  cash_in?: number;
  transfers_in_cash?: number;
  debt_payments_cash?: number;
  cash_out?: number;
  refunds_cash?: number;
  supply_payments_cash?: number;
  transfers_out_cash?: number;
  other_expenses?: number;
  /** The fiscal operator did not take the Z-report: his shift is still open. */
  ofd_zreport_error: string | null;
  /** A remark on the Z-report that is no error. */
  ofd_zreport_info: string | null;
}
