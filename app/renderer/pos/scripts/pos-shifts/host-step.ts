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

/** The cashier goes on whether the host does its part, fails, or never answers. */
export async function runHostStep(step: HostStep): Promise<void> {
  try {
    await Promise.race([window.DesktopBridge?.[step]?.(), pause(MAX_WAIT_MS)]);
  } catch (error) {
    console.warn(`${step}:`, errorText(error));
  }
}
