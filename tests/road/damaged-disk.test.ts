/*
 * Makes two sales while the shop is unplugged, damages the till's closed database and starts the
 * till again. The shop's own database then shows whether those sales arrived, and `saleOrigins`
 * reads it anew on each attempt. A third sale and a stored report show that the till works on
 * after the repair.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { useWorkplace } from '../use-workplace.ts';

const workplace = useWorkplace();

test('sales in a database with a destroyed header still reach the shop, and the till continues to sell', {
  timeout: 180_000,
}, async () => {
  const plainProducts = "unit = 'шт.' AND NOT is_bundle AND NOT is_universal";
  const { barcode } = workplace.shop.db
    .prepare(`SELECT barcode FROM products WHERE ${plainProducts} ORDER BY id`)
    .get()!;
  const saleOrigins = () =>
    workplace.shop.db
      .prepare('SELECT came_by FROM sales ORDER BY id')
      .all()
      .map((sale) => sale.came_by);
  async function sellProduct(): Promise<void> {
    await workplace.cashier.scan(String(barcode));
    await workplace.cashier.receiptHas(1);
    await workplace.cashier.pay('Наличная');
  }

  await workplace.cashier.pair(workplace.shop);
  await workplace.cashier.signIn();
  // Unplug before selling. Otherwise the sales would reach the shop at once, and their arrival
  // would prove nothing about the damaged file.
  await workplace.shop.unplug();
  await sellProduct();
  await sellProduct();
  await workplace.till.close();

  // Reads the folder anew on each call: first to find the file to damage, later to find the
  // damaged copy beside the new database.
  const databaseFiles = () =>
    readdirSync(workplace.machine.userDataPath).filter((name) => /^till-.*\.db$/.test(name));
  const file = join(workplace.machine.userDataPath, databaseFiles()[0]!);
  // Zeroes bytes 0 to 511 and keeps the rest and the length of the file.
  writeFileSync(file, readFileSync(file).fill(0, 0, 512));
  await workplace.shop.plugIn();
  await workplace.start();
  // The report about the repaired database must wait for a page that can send it. So sign in only after the
  // till has checked its connection for the first time.
  await new Promise((resolve) => setTimeout(resolve, 12_000));
  await workplace.cashier.signIn();
  await vi.waitFor(() => expect(saleOrigins()).toEqual(['upload', 'upload']), { timeout: 60_000 });
  expect(databaseFiles().filter((name) => name.includes('damaged'))).toHaveLength(1);
  await sellProduct();
  // Checks only that the third sale arrives, not which way it came.
  await vi.waitFor(() => expect(saleOrigins()).toHaveLength(3), { timeout: 60_000 });
  const reported = workplace.shop.db.prepare(
    `SELECT 1 FROM reports WHERE body ->> 'event_type' = 'pos.db.corrupt_recovered'`,
  );
  await vi.waitFor(() => expect(reported.all()).toHaveLength(1), { timeout: 30_000 });
});
