/** The page's one door to the customer's display. A page without the host has no display, and nothing here runs. */
import { setShown } from '../../lib/dom.ts';
import { display } from './host.ts';
import { sendDiag } from './telemetry.ts';

export {
  clearCustomerDisplayFromModal,
  onCustomerDisplayToggle,
  saveCustomerDisplayFromModal,
  testCustomerDisplayFromModal,
} from './actions.ts';
export {
  answerCustomerDisplayProbe,
  cancelCustomerDisplayProbe,
  startCustomerDisplayProbe,
} from './search.ts';
export { closeCustomerDisplayModal, openCustomerDisplayModal } from './window.ts';

const DIAG_AFTER_MS = 8000;

/** The display never holds up a sale: nobody waits for it, and its failures are its own. */
const ignore = () => {};

export function cdShowItemPrice(amount: number): void {
  if (Number.isFinite(amount)) display()?.showAmount(amount).catch(ignore);
}

export function cdShowCartTotal(amount: number): void {
  cdShowItemPrice(amount);
}

export function cdClear(): void {
  display()?.clear().catch(ignore);
}

/** A test, or a search that a reload cut off, leaves a port open that the settings don't name. */
async function healOpenPort(): Promise<void> {
  const status = await display()?.status();
  if (!status?.is_open) return;
  const saved = await display()?.getConfig();
  if (saved && !(saved.enabled && saved.port === status.port)) await display()?.saveConfig(saved);
}

async function reportIfUsed(): Promise<void> {
  if ((await display()?.getConfig())?.enabled) await sendDiag('start');
}

document.addEventListener('DOMContentLoaded', () => {
  if (!display()) return;
  healOpenPort().catch(ignore);
  setTimeout(() => reportIfUsed().catch(ignore), DIAG_AFTER_MS);
  setShown('customerDisplayBtn', true);
});
