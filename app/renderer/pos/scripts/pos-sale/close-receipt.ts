import { removeFromCart, renderCart, showLastSale } from '../pos-cart/index.ts';
import { focusSearchInput } from '../pos-core/index.ts';
import { resetDiscounts } from '../pos-discounts/index.ts';
import { hidePaymentWindow } from '../pos-payment/index.ts';
import { lookUpWaitingScans } from '../pos-search/index.ts';
import { takeEarlyScans } from './early-scans.ts';
import { forgetOperation } from './operation.ts';
import { type RecordedSale, type Sale, saleData } from './records.ts';
import { dropRecordedCharge, endChargeWarning, warnOfSecondPayment } from './unrecorded-charge.ts';

/** The sale is recorded: frees the till for the next customer. */
export function closeReceipt(sale: Sale, recorded: RecordedSale): void {
  const scans = takeEarlyScans();
  const steps = [
    // First what keeps these goods from being paid for twice.
    () => removeFromCart(sale.sold),
    () => sale.charge && dropRecordedCharge(),
    endChargeWarning,
    warnOfSecondPayment,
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

/** Once the server has answered, a failure of the page is only noted: nothing may lead back to another sale. */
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

/** What was handed over in cash: a second bank's part is none. */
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
  // The next customer's receipt begins with them.
  lookUpWaitingScans(scans);
}
