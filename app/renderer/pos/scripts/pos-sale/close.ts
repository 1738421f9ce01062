import { renderCart, showLastSale, takeOut } from '../pos-cart/index.ts';
import { focusSearchInput } from '../pos-core/index.ts';
import { resetDiscounts } from '../pos-discounts/index.ts';
import { closePaidWindow } from '../pos-payment/index.ts';
import { takeKeptScans } from '../pos-search/index.ts';
import { chargeRecorded, endChargeWarning, warnOfSecondPayment } from './charge-memory.ts';
import { takeEarlyScans } from './early-scans.ts';
import { forgetOperation } from './operation.ts';
import { type Recorded, type Sale, saleData } from './records.ts';

/** The sale is recorded: frees the till for the next customer. */
export function closeReceipt(sale: Sale, recorded: Recorded): void {
  const scans = takeEarlyScans();
  const steps = [
    // First what keeps these goods from being paid for twice.
    () => takeOut(sale.sold),
    () => sale.charge && chargeRecorded(),
    endChargeWarning,
    warnOfSecondPayment,
    forgetOperation,
    () => window.takeBackHoldsOf?.(sale.sold),
    () => showLastSale(noteOf(sale), recorded.change, scans.length + (_scannerBuffer ? 1 : 0)),
    () => window.cdClear?.(),
    () => window.autoPrintReceipt?.(saleData(sale, recorded))?.catch(note),
    () => window.closeCustomerSelectModal?.(),
    forgetChoices,
    resetDiscounts,
    renderCart,
    () => freeTheTill(scans),
  ];
  for (const step of steps) safely(step);
}

/** Once the server has answered, a failure of the page is only noted: nothing may lead back to another sale. */
export function safely<Result>(step: () => Result): Result | undefined {
  try {
    return step();
  } catch (error) {
    note(error);
    return undefined;
  }
}

function note(error: unknown): void {
  console.error('[sale] after the sale:', error);
}

/** What was handed over in cash: a second bank's part is none. */
const noteOf = ({ received, banks }: Sale) => (banks.bank_account_id_left ? 0 : received);

function forgetChoices(): void {
  selectedBankAccountId = null;
  selectedBankAccountIdLeft = null;
  window.selectedCustomerForDebt = null;
  window.resetRestoredPendingLink?.();
}

function freeTheTill(scans: string[]): void {
  closePaidWindow();
  focusSearchInput();
  // The next customer's receipt begins with them.
  takeKeptScans(scans);
}
