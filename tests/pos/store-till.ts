/**
 * Opens a POS page of the practice shop whose host has a real database, for tests of data that the till
 * stores.
 */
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
      // Close the page first, because it may still send requests to the host.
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

/**
 * Switches the page online or offline. This also changes the host's answer. Otherwise the page would soon ask
 * the host and return to the old state.
 */
export function setLink(till: ShiftTill, online: boolean): Promise<unknown> {
  return till.run(`hostAnswers.getOnlineStatus = { online: ${online} }; setOnlineStatus(${online})`);
}

export function addMilk(till: ShiftTill, quantity = 1): Promise<unknown> {
  const milk = till.shop.db.prepare('SELECT * FROM products WHERE barcode = ?').get(MILK_BARCODE);
  return till.run(`addToCart({ ...${JSON.stringify(milk)}, _fixed_qty: ${quantity} })`);
}

/** The shop still processes the requests, but the page gets the answers only after `release()`. */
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
