import { removeFromCart, renderCart, showLastSale } from '../pos-cart/index.ts';
import { focusSearchInput } from '../pos-core/index.ts';
import { resetDiscounts } from '../pos-discounts/index.ts';
import { hidePaymentWindow } from '../pos-payment/index.ts';
import { lookUpWaitingScans } from '../pos-search/index.ts';
import { takeEarlyScans } from './early-scans.ts';
import { forgetOperation } from './operation.ts';
import { type RecordedSale, type Sale, saleData } from './records.ts';
import { dropRecordedCharge, endChargeWarning, releaseSecondPaymentAndWarn } from './unrecorded-charge.ts';

/** Ends the receipt of a recorded sale, so that the next customer can be served. */
export function closeReceipt(sale: Sale, recorded: RecordedSale): void {
  const scans = takeEarlyScans();
  const steps = [
    // The first steps make sure that nobody pays for these goods twice.
    () => removeFromCart(sale.sold),
    () => sale.charge && dropRecordedCharge(),
    endChargeWarning,
    () => releaseSecondPaymentAndWarn(sale.operation_id),
    forgetOperation,
    () => window.takeBackHoldsOf?.(sale.sold),
    () => showLastSale(cashHandedOver(sale), recorded.change, scans.length + (_scannerBuffer ? 1 : 0)),
    () => window.cdClear?.(),
    () => window.autoPrintReceipt?.(saleData(sale, recorded))?.catch(logFailure),
    () => window.closeCustomerSelectModal?.(),
    resetPaymentChoices,
    resetDiscounts,
    renderCart,
    () => startNextReceipt(scans),
  ];
  for (const step of steps) runSafely(step);
}

/** The sale is already recorded. So a later error is only logged, and must not lead to a second sale. */
export function runSafely<Result>(step: () => Result): Result | undefined {
  try {
    return step();
  } catch (error) {
    logFailure(error);
    return undefined;
  }
}

function logFailure(error: unknown): void {
  console.error('[sale] after the sale:', error);
}

/** The cash that the customer has handed over. What goes to a second bank account is not cash. */
const cashHandedOver = ({ received, banks }: Sale) => (banks.bank_account_id_left ? 0 : received);

function resetPaymentChoices(): void {
  selectedBankAccountId = null;
  selectedBankAccountIdLeft = null;
  window.selectedCustomerForDebt = null;
  window.resetRestoredPendingLink?.();
}

function startNextReceipt(scans: string[]): void {
  hidePaymentWindow();
  focusSearchInput();
  // Codes that were scanned during the payment begin the next customer's receipt.
  lookUpWaitingScans(scans);
}
