import type { Uploads } from '../host.ts';

/** Every queue, money first; each upload answers its own failures. */
export async function uploadAll(uploads: Uploads, before: () => void = () => {}): Promise<void> {
  const steps = [
    () => uploads.syncOfflineSales(),
    () => uploads.syncOfflineRefunds(),
    () => uploads.syncCancelledItems(),
    () => uploads.syncPriceChecks(),
    () => uploads.syncDebtPaymentsToServer(),
    () => uploads.syncAdminAuthorizations(),
  ];
  for (const step of steps) {
    before();
    await step();
  }
}
