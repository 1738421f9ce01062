import type { PaperShift } from '../../../../../receipts/shift-close.ts';
import type { CurrentShift } from '../../../globals.ts';

/** The closed shift: what the page knew of it, with the server's own figures over it. Money is in tenge. */
export interface ShiftCloseSummary extends CurrentShift, PaperShift {
  closed_at: string;
  closing_cash: number;
  sales_by_bank?: Record<string, { count: number; total: number }>;
  /** The fiscal operator did not take the Z-report: his shift is still open. */
  ofd_zreport_error: string | null;
  /** A remark on the Z-report that is no error. */
  ofd_zreport_info: string | null;
}
