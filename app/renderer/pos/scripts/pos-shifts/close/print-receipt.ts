/** Prints the report of the closed shift, even if the shop has switched automatic printing off. */
import { formatShiftMoment } from '../../../../../receipts/shift-close.ts';
import { currentCashier, isDesktop } from '../../../lib/context.ts';
import { printShiftClose } from '../../pos-print/index.ts';
import type { ShiftCloseSummary } from './summary.ts';

/** A browser can always print. The program can print only if its host can. */
export const canPrint = () => !isDesktop() || typeof window.DesktopBridge?.printReceipt === 'function';

export function printShiftReceipt(summary: ShiftCloseSummary): void {
  if (!canPrint()) return;
  printShiftClose(summary, {
    cashierName: currentCashier()?.display_name || 'Кассир',
    registerName: '—',
    openedAt: formatShiftMoment(summary.opened_at),
    closedAt: formatShiftMoment(summary.closed_at || new Date()),
  });
}
