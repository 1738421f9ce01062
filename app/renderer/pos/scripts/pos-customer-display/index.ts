/**
 * The customer's display: a small screen on a serial port that shows prices to the customer. A page without
 * the host has no display, so nothing here runs.
 */
import { setShown } from '../../lib/dom.ts';
import { displayBridge } from './host.ts';
import { sendDiagnostics } from './telemetry.ts';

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

/** A sale never waits for the display, and an error of the display does not matter to the sale. */
const ignoreFailure = () => {};

export function cdShowItemPrice(amount: number): void {
  if (Number.isFinite(amount)) displayBridge()?.showAmount(amount).catch(ignoreFailure);
}

export function cdShowCartTotal(amount: number): void {
  cdShowItemPrice(amount);
}

export function cdClear(): void {
  displayBridge()?.clear().catch(ignoreFailure);
}

/**
 * The button "Тест" leaves its port open, and so does a search that a reload has interrupted. If the settings
 * don't use this port, saving them again closes it.
 */
async function closeUnusedPort(): Promise<void> {
  const status = await displayBridge()?.status();
  if (!status?.is_open) return;
  const saved = await displayBridge()?.getConfig();
  if (saved && !(saved.enabled && saved.port === status.port)) await displayBridge()?.saveConfig(saved);
}

async function sendDiagnosticsIfEnabled(): Promise<void> {
  if ((await displayBridge()?.getConfig())?.enabled) await sendDiagnostics('start');
}

document.addEventListener('DOMContentLoaded', () => {
  if (!displayBridge()) return;
  closeUnusedPort().catch(ignoreFailure);
  setTimeout(() => sendDiagnosticsIfEnabled().catch(ignoreFailure), DIAG_AFTER_MS);
  setShown('customerDisplayBtn', true);
});
