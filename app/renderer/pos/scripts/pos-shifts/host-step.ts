import { errorText } from '../../../../records/result.ts';
import { pause } from '../../../lib/pause.ts';

const MAX_WAIT_MS = 5000;

type HostStep =
  | 'clearSyncedSales'
  | 'clearLastOnlineCashier'
  | 'closeLocalShift'
  | 'logout'
  | 'syncOfflineSales'
  | 'syncDebtPayments'
  | 'forceSyncAll';

/** Asks the host to do something, but the cashier can go on even if the host fails or never answers. */
export async function runHostStep(step: HostStep): Promise<void> {
  try {
    await Promise.race([window.DesktopBridge?.[step]?.(), pause(MAX_WAIT_MS)]);
  } catch (error) {
    console.warn(`${step}:`, errorText(error));
  }
}
