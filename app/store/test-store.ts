import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import type { Product } from '../records/product.ts';
import type { OfflineSale } from '../records/sale.ts';
import { closeStore, openStore, type Store } from './store.ts';

export function testFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'till-store-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  return folder;
}

export function testStore(folder = testFolder()): Store {
  const db = openStore(folder);
  onTestFinished(() => {
    if (db.sql.isOpen) closeStore(db);
  });
  return db;
}

export function product(id: number, fields: Partial<Product> = {}): Product {
  return {
    id,
    name: `Товар ${id}`,
    barcode: `487${id}`,
    price: 100,
    unit: 'шт.',
    stock_quantity: 10,
    ...fields,
  };
}

export function sale(fields: Partial<OfflineSale> = {}): OfflineSale {
  return {
    operation_id: 'OP-1',
    receipt_number: 'OFF-1',
    items: [{ product_id: 1, name: 'Товар 1', quantity: 1, price: 100 }],
    total: 100,
    payment_method: 'cash',
    cash_received: 100,
    change_amount: 0,
    cashier_id: 1,
    cashier_name: 'Айгүл',
    register_id: 1,
    ...fields,
  };
}
