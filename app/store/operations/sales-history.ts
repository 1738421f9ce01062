import { isRecord } from '../../records/result.ts';
import { LISTED_FIELDS, type ListedSale, type LocalSale, type SaleItem } from '../../records/sale.ts';
import { readRecord } from '../json-records.ts';
import { findInList } from '../lists.ts';
import { productByBarcode } from '../products.ts';
import { productSearchWord } from '../sale-search-text.ts';
import { searchWordsOf, toSearchText } from '../search-words.ts';
import { prepareOnce, type Store, selectOne } from '../store.ts';

/**
 * The SQL text depends on the number of words, and each text stays prepared. So only the longest words are
 * used.
 */
const MAX_SEARCH_WORDS = 4;

interface SaleRow {
  id: number;
  server_sale_id: number | null;
  synced: 0 | 1;
  record: string;
}

/** The newest sales first. A sale that the server also has in its list appears only once. */
export function getSalesHistory(db: Store, limit = 50): LocalSale[] {
  return findSales(db, limit, { where: 'true', values: [], isWanted: () => true });
}

/** Sales that contain a product with this barcode, or with all these words in its name. */
export function getSalesHistoryByProduct(db: Store, query: string, limit = 500): LocalSale[] {
  return query.trim() ? findSales(db, limit, searchByProduct(db, query)) : [];
}

/**
 * Searches by product like `getSalesHistoryByProduct`, and also by a part of the receipt number. An empty
 * query finds all sales. The result has only the fields that the history's list shows. `getLocalSale` returns
 * the others.
 */
export function searchSalesHistory(db: Store, query: string, limit = 500): ListedSale[] {
  const sales = query.trim()
    ? findSales(db, limit, searchByProductOrNumber(db, query))
    : getSalesHistory(db, limit);
  return sales.map(
    (sale) => Object.fromEntries(LISTED_FIELDS.map((field) => [field, sale[field]])) as ListedSale,
  );
}

export function getLocalSale(db: Store, id: number): LocalSale | null {
  const row = selectOne<SaleRow>(db, 'SELECT id, server_sale_id, synced, record FROM sales WHERE id = ?', id);
  return row ? toLocalSale(db, row) : null;
}

/**
 * `where` is an SQL condition that finds possible sales by their search text. `isWanted` then checks the
 * whole sale.
 */
interface HistorySearch {
  where: string;
  values: string[];
  isWanted(sale: LocalSale): boolean;
}

function searchByProduct(db: Store, query: string): HistorySearch {
  const words = searchWordsOf(query);
  const code = query.trim();
  const scanned = productByBarcode(db, code) ?? productByBarcode(db, itemCodeOfSticker(code));
  const isWantedItem = ({ product_id, barcode, name }: SaleItem) => {
    if (barcode === code || (scanned && product_id === scanned.id)) return true;
    const folded = toSearchText(String(name ?? ''));
    return words.every((word) => folded.includes(word));
  };
  const longestWords = words.toSorted((a, b) => b.length - a.length).slice(0, MAX_SEARCH_WORDS);
  const wordConditions = longestWords.map(() => 'instr(words, ?)').join(' AND ');
  return {
    // A sale from an older program or from a repaired database may have no search text. Then only `isWanted`
    // decides.
    where: `words IS NULL OR (${wordConditions})${scanned ? ' OR instr(words, ?)' : ''}`,
    values: [...longestWords, ...(scanned ? [productSearchWord(scanned.id)] : [])],
    isWanted: (sale) => (sale.items as SaleItem[]).some(isWantedItem),
  };
}

/**
 * The search by product also finds sales by their number, because the search text contains it. So only
 * `isWanted` must be changed.
 */
function searchByProductOrNumber(db: Store, query: string): HistorySearch {
  const productSearch = searchByProduct(db, query);
  const numberPart = toSearchText(query.trim());
  const hasNumber = (sale: LocalSale) => toSearchText(String(sale.receipt_number ?? '')).includes(numberPart);
  return { ...productSearch, isWanted: (sale) => hasNumber(sale) || productSearch.isWanted(sale) };
}

/**
 * The first seven digits of a weight sticker are the product's barcode in the catalogue. Other codes are
 * returned unchanged.
 */
function itemCodeOfSticker(code: string): string {
  return /^2[79]\d{11}$/.test(code) ? code.slice(0, 7) : code;
}

function findSales(db: Store, limit: number, { where, values, isWanted }: HistorySearch): LocalSale[] {
  const newestFirst = prepareOnce(
    db,
    `SELECT id, server_sale_id, synced, record FROM sales WHERE ${where} ORDER BY created_ms DESC, id DESC`,
  );
  const found: LocalSale[] = [];
  for (const row of newestFirst.iterate(...values) as Iterable<unknown> as Iterable<SaleRow>) {
    if (found.length >= limit) break;
    const sale = toLocalSale(db, row);
    if (sale && isWanted(sale)) found.push(sale);
  }
  return found;
}

function toLocalSale(db: Store, { record, ...columns }: SaleRow): LocalSale | null {
  const storedSale = readRecord<LocalSale>(record);
  if (!storedSale) return null;
  const sale: LocalSale = {
    source_pending_receipt: null,
    source_chain_id: null,
    ...storedSale,
    items: Array.isArray(storedSale.items) ? storedSale.items.filter(isRecord) : [],
    ...columns,
  };
  if (sale.customer_id && !sale.customer_name) {
    sale.customer_name =
      findInList<{ name: string }>(db, 'customer', 'id', Number(sale.customer_id))?.name ?? null;
  }
  return sale;
}
