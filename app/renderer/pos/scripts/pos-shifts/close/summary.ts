import type { PaperShift } from '../../../../../receipts/shift-close.ts';
import type { CurrentShift } from '../../../globals.ts';

/** The closed shift as the page knew it, but with the server's figures where it has sent them. In tenge. */
export interface ShiftCloseSummary extends CurrentShift, PaperShift {
  closed_at: string;
  closing_cash: number;
  sales_by_bank?: Record<string, { count: number; total: number }>;
  /** The fiscal operator has not accepted the Z-report, so the operator's own shift is still open. */
  ofd_zreport_error: string | null;
  /** A remark about the Z-report that is not an error. */
  ofd_zreport_info: string | null;
}
