import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { useWorkplace } from '../use-workplace.ts';

const place = useWorkplace();

test('sales that wait in a database without its header reach the shop, and the till sells on', {
  timeout: 180_000,
}, async () => {
  const plain = "unit = 'шт.' AND NOT is_bundle AND NOT is_universal";
  const { barcode } = place.shop.db.prepare(`SELECT barcode FROM products WHERE ${plain} ORDER BY id`).get()!;
  const booked = () =>
    place.shop.db
      .prepare('SELECT came_by FROM sales ORDER BY id')
      .all()
      .map((sale) => sale.came_by);
  async function sell(): Promise<void> {
    await place.cashier.scan(String(barcode));
    await place.cashier.receiptHas(1);
    await place.cashier.pay('Наличная');
  }

  await place.cashier.pair(place.shop);
  await place.cashier.signIn();
  await place.shop.unplug();
  await sell();
  await sell();
  await place.till.close();

  const files = () => readdirSync(place.machine.userDataPath).filter((name) => /^till-.*\.db$/.test(name));
  const file = join(place.machine.userDataPath, files()[0]!);
  writeFileSync(file, readFileSync(file).fill(0, 0, 512));
  await place.shop.plugIn();
  await place.start();
  // She comes later than the till's first look at its server.
  await new Promise((resolve) => setTimeout(resolve, 12_000));
  await place.cashier.signIn();
  await vi.waitFor(() => expect(booked()).toEqual(['upload', 'upload']), { timeout: 60_000 });
  expect(files().filter((name) => name.includes('damaged'))).toHaveLength(1);
  await sell();
  await vi.waitFor(() => expect(booked()).toHaveLength(3), { timeout: 60_000 });
  const reported = place.shop.db.prepare(
    `SELECT 1 FROM reports WHERE body ->> 'event_type' = 'pos.db.corrupt_recovered'`,
  );
  await vi.waitFor(() => expect(reported.all()).toHaveLength(1), { timeout: 30_000 });
});
