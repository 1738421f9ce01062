import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createShop } from '../../practice-shop/server.ts';
import { newMachine, startTill } from '../till.ts';
import { cashierAt } from './cashier.ts';

test('sales that wait in a database without its header reach the shop, and the till sells on', {
  timeout: 180_000,
}, async () => {
  const shop = await createShop();
  const machine = await newMachine(shop);
  let till = await startTill(machine);
  onTestFinished(async () => {
    await till.kill();
    await shop.close();
    machine.remove();
  });
  const plain = "unit = 'шт.' AND NOT is_bundle AND NOT is_universal";
  const { barcode } = shop.db.prepare(`SELECT barcode FROM products WHERE ${plain} ORDER BY id`).get()!;
  const booked = () =>
    shop.db
      .prepare('SELECT came_by FROM sales ORDER BY id')
      .all()
      .map((sale) => sale.came_by);
  let cashier = cashierAt(till.page);
  async function sell(): Promise<void> {
    await cashier.scan(String(barcode));
    await cashier.receiptHas(1);
    await cashier.pay('Наличная');
  }

  await cashier.pair(shop);
  await cashier.signIn('Айгерим Сулейменова', '1111');
  await shop.unplug();
  await sell();
  await sell();
  await till.close();

  const files = () => readdirSync(machine.userDataPath).filter((name) => /^till-.*\.db$/.test(name));
  const file = join(machine.userDataPath, files()[0]!);
  writeFileSync(file, readFileSync(file).fill(0, 0, 512));
  await shop.plugIn();
  till = await startTill(machine);
  cashier = cashierAt(till.page);
  await cashier.signIn('Айгерим Сулейменова', '1111');
  await vi.waitFor(() => expect(booked()).toEqual(['upload', 'upload']), { timeout: 60_000 });
  expect(files().filter((name) => name.includes('damaged'))).toHaveLength(1);
  await sell();
  await vi.waitFor(() => expect(booked()).toHaveLength(3), { timeout: 60_000 });
});
