/** Prints the close receipt, whatever the shop says about printing by itself. */
import { shiftMoment } from '../../../../../receipts/shift-close.ts';
import { cashier, isDesktop } from '../../../lib/context.ts';
import { printShiftClose } from '../../pos-print/index.ts';
import type { ShiftCloseSummary } from './summary.ts';

/** The browser edition prints by its browser, the program only through a host that can. */
export const canPrint = () => !isDesktop() || typeof window.DesktopBridge?.printReceipt === 'function';

export function printShiftReceipt(summary: ShiftCloseSummary): void {
  if (!canPrint()) return;
  printShiftClose(summary, {
    cashierName: cashier()?.display_name || 'Кассир',
    registerName: '—',
    openedAt: shiftMoment(summary.opened_at),
    closedAt: shiftMoment(summary.closed_at || new Date()),
  });
}
