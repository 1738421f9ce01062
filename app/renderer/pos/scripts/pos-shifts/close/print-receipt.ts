/** Prints the close receipt, whatever the shop says about printing by itself. */
import { formatShiftMoment } from '../../../../../receipts/shift-close.ts';
import { currentCashier, isDesktop } from '../../../lib/context.ts';
import { printShiftClose } from '../../pos-print/index.ts';
import type { ShiftCloseSummary } from './summary.ts';

/** The browser edition prints by its browser, the program only through a host that can. */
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
