import type { LocalSale, SaleItem } from '../../records/sale.ts';
import { findInList } from '../lists.ts';
import { productByBarcode } from '../products.ts';
import { isRecord, readRecord } from '../record.ts';
import { prepared, type Store } from '../store.ts';
import { fold, wordsOf } from '../words.ts';

interface SaleRow {
  id: number;
  server_sale_id: number | null;
  synced: 0 | 1;
  record: string;
}

/** Newest first by real time, one row for each sale of the server. */
export function getSalesHistory(db: Store, limit = 50): LocalSale[] {
  return collect(db, limit, () => true);
}

/** Sales that hold a product with this barcode, or with all these words in its name. */
export function getSalesHistoryByProduct(db: Store, query: string, limit = 500): LocalSale[] {
  const words = wordsOf(query);
  if (!words.length) return [];
  const code = query.trim();
  const scanned = productByBarcode(db, code) ?? productByBarcode(db, itemCodeOfSticker(code));
  const isWanted = ({ product_id, barcode, name }: SaleItem) => {
    if (barcode === code || (scanned && product_id === scanned.id)) return true;
    const folded = fold(String(name ?? ''));
    return words.every((word) => folded.includes(word));
  };
  return collect(db, limit, (sale) => (sale.items as SaleItem[]).some(isWanted));
}

/** A weight sticker begins with the seven digits under which the catalogue knows its product. */
function itemCodeOfSticker(code: string): string {
  return /^2[79]\d{11}$/.test(code) ? code.slice(0, 7) : '';
}

function collect(db: Store, limit: number, wanted: (sale: LocalSale) => boolean): LocalSale[] {
  const newestFirst = prepared(
    db,
    'SELECT id, server_sale_id, synced, record FROM sales ORDER BY created_ms DESC, id DESC',
  );
  const found: LocalSale[] = [];
  for (const row of newestFirst.iterate() as Iterable<unknown> as Iterable<SaleRow>) {
    if (found.length >= limit) break;
    const sale = toLocalSale(db, row);
    if (sale && wanted(sale)) found.push(sale);
  }
  return found;
}

function toLocalSale(db: Store, { record, ...columns }: SaleRow): LocalSale | null {
  const kept = readRecord<LocalSale>(record);
  if (!kept) return null;
  const sale: LocalSale = {
    source_pending_receipt: null,
    source_chain_id: null,
    ...kept,
    items: Array.isArray(kept.items) ? kept.items.filter(isRecord) : [],
    ...columns,
  };
  if (sale.customer_id && !sale.customer_name) {
    sale.customer_name =
      findInList<{ name: string }>(db, 'customer', 'id', Number(sale.customer_id))?.name ?? null;
  }
  return sale;
}
