import { errorText } from '../../../../records/result.ts';
import { pause } from '../../../lib/pause.ts';

const LONGEST_WAIT_MS = 5000;

type Step =
  | 'clearSyncedSales'
  | 'clearLastOnlineCashier'
  | 'closeLocalShift'
  | 'logout'
  | 'syncOfflineSales'
  | 'syncDebtPayments'
  | 'forceSyncAll';

/** The cashier goes on whether the host does its part, fails, or never answers. */
export async function askHost(step: Step): Promise<void> {
  try {
    await Promise.race([window.DesktopBridge?.[step]?.(), pause(LONGEST_WAIT_MS)]);
  } catch (error) {
    console.warn(`${step}:`, errorText(error));
  }
}
