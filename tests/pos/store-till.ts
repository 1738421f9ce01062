/** The practice shop's page over a host with a real database, for what lies on the computer between two outages. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { requests } from '../../app/bridge/contract.ts';
import { pathOf } from '../../app/bridge/declare.ts';
import { createTestHost } from '../../app/test-host.ts';
import type { ShiftTill, ShiftTillOptions } from './shift-till.ts';
import { useShiftTills } from './use-tills.ts';

const REAL_REQUESTS =
  /pending|loyalty-member.*offline|member-balance|^save-offline-sale$|^get-(offline-sales-history|unsynced-sales)$/;

export const MILK_BARCODE = '4870004110250';

export function useStoreTills() {
  const tills = useShiftTills();

  return async (options: ShiftTillOptions = {}) => {
    const userDataPath = mkdtempSync(join(tmpdir(), 'torvel-store-'));
    const { host, handlers } = createTestHost({ userDataPath });
    let till: ShiftTill | undefined;
    onTestFinished(async () => {
      // The page may still ask.
      await till?.page.close();
      await host.database.close();
      rmSync(userDataPath, { recursive: true, force: true });
    });
    await host.database.init();
    const realMethods = Object.entries(requests)
      .filter(([name]) => REAL_REQUESTS.test(name))
      .map(([name, how]) => [pathOf(name, how as object, false), handlers[name as keyof typeof handlers]]);
    till = await tills.open({ desktop: true, host: Object.fromEntries(realMethods), ...options });
    await till.until('currentShift?.id');
    await till.run('syncOfflinePendingReceipts().then(() => loadPendingReceipts())');
    return Object.assign(till, { database: host.database });
  };
}

/** As the host reports it. Its poll would otherwise bring the old state back. */
export function setLink(till: ShiftTill, online: boolean): Promise<unknown> {
  return till.run(`hostAnswers.getOnlineStatus = { online: ${online} }; setOnlineStatus(${online})`);
}

export function addMilk(till: ShiftTill, quantity = 1): Promise<unknown> {
  const milk = till.shop.db.prepare('SELECT * FROM products WHERE barcode = ?').get(MILK_BARCODE);
  return till.run(`addToCart({ ...${JSON.stringify(milk)}, _fixed_qty: ${quantity} })`);
}

/** The shop does what is asked at once; its answers wait until they are let go. */
export async function holdAnswers(till: ShiftTill, path: string) {
  const { promise: released, resolve: release } = Promise.withResolvers<void>();
  const { promise: arrived, resolve: arrive } = Promise.withResolvers<void>();
  await till.page.route(`**${path}`, async (route) => {
    const response = await route.fetch();
    arrive();
    await released;
    await route.fulfill({ response });
  });
  return { arrived, release };
}
