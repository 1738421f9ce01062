import { mkdtempSync, rmSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { parseArgs } from 'node:util';
import { createCashier } from './cashier.ts';
import { type Child, createChild } from './child.ts';
import { compareWithLedger, type StormVerdict } from './compare.ts';
import { startRepaying } from './debts.ts';
import { startDisasters } from './disasters.ts';
import { createLine } from './line.ts';
import { startParking } from './parking.ts';

export interface StormReport extends StormVerdict {
  sales: number;
  refunds: number;
  repayments: number;
  /** Repayments that the page sent to the server itself, and their corrections. */
  onlineRepayments: number;
  wrongDebts: string[];
  parked: number;
  doubts: number;
  disasters: Record<string, number>;
  seconds: number;
}

/**
 * A day of sales in which every part dies at random moments: the till's program, its database thread, the
 * shop's server, and the connection between them. Afterwards the shop must have every record that was
 * reported as saved, and have it once. Both sides must have the same stock and the same debts. No parked
 * receipt may be lost or restored twice.
 */
export async function runStorm({ sales }: { sales: number }): Promise<StormReport> {
  const started = Date.now();
  const folder = mkdtempSync(join(tmpdir(), 'storm-'));
  const shopData = join(folder, 'shop.db');
  const shopPort = await findFreePort();
  const line = await createLine(shopPort);
  const shop = createChild('shop.ts', [String(shopPort), shopData]);
  await shop.start();
  const { shop_code, token } = await shop.ask<{ shop_code: string; token: string }>('address');
  const config = { server_url: line.url, shop_code, token, cash_register_id: 1 };
  const till = createChild('till.ts', [folder, JSON.stringify(config)]);
  await till.start();

  try {
    await till.ask('sync-products');
    const cashier = createCashier(till, shopData);
    const session = await shop.ask<string>('signIn');
    const parking = startParking(till, line.url, session);
    const repaying = startRepaying({ till, shopData, shopUrl: line.url, session });
    const disasters = startDisasters({ till, shop, line });
    while (cashier.ledger.sales.size < sales || !disasters.hasEachHappened()) await cashier.serveCustomer();
    const counts = await disasters.end();

    const parked = await parking.end();
    await repaying.end();
    await waitForUploads(till);
    const verdict = await compareWithLedger({ till, shopData, ledger: cashier.ledger });
    return {
      sales: cashier.ledger.sales.size,
      refunds: cashier.ledger.refunds.size,
      repayments: cashier.ledger.repayments.size,
      doubts: cashier.ledger.doubts,
      disasters: counts,
      seconds: Math.round((Date.now() - started) / 1000),
      parked: parked.customers,
      lost: [...verdict.lost, ...parked.lost],
      doubled: [...verdict.doubled, ...parked.doubled],
      wrongStock: verdict.wrongStock,
      ...(await repaying.compare(cashier.ledger)),
    };
  } finally {
    await Promise.all([till.kill(), shop.kill()]);
    line.close();
    rmSync(folder, { recursive: true, force: true });
  }
}

/**
 * Waits until the till has uploaded all records by itself. Then the till downloads the changed stock and the
 * debts, as usual.
 */
async function waitForUploads(till: Child): Promise<void> {
  const deadline = Date.now() + 60_000;
  const waitForAnswer = async (name: string, isDone: (answer: Record<string, unknown>) => boolean) => {
    for (;;) {
      const answer = await till.ask<Record<string, unknown>>(name);
      if (isDone(answer)) return;
      if (Date.now() > deadline)
        throw new Error(`After the storm, ${name} stays at ${JSON.stringify(answer)}`);
      await wait(200);
    }
  };
  await waitForAnswer('get-all-unsynced-counts', ({ total }) => total === 0);
  await waitForAnswer('sync-stock', ({ success }) => success === true);
  await waitForAnswer('sync-customers', ({ success }) => success === true);
}

async function findFreePort(): Promise<number> {
  const server = createServer();
  await new Promise<void>((done) => void server.listen(0, '127.0.0.1', done));
  const { port } = server.address() as AddressInfo;
  await new Promise((done) => server.close(done));
  return port;
}

if (import.meta.main) {
  const { values } = parseArgs({ options: { sales: { type: 'string', default: '300' } } });
  const report = await runStorm({ sales: Number(values.sales) });
  console.log(report);
  if ([report.lost, report.doubled, report.wrongStock, report.wrongDebts].flat().length > 0)
    process.exitCode = 1;
}
