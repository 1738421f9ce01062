/** What becomes of a finished query: every scan, and every text that is confirmed with Enter. */

import type { Product } from '../../../../records/product.ts';
import { hasBarcodeFormat } from '../../lib/barcode.ts';
import { shopRules } from '../../lib/context.ts';
import { searchField } from '../../lib/fields.ts';
import { type MarkCode, readAdvertisingLink } from '../../lib/mark-code.ts';
import { askServer } from '../../lib/server.ts';
import { trackEvent } from '../../lib/track-event.ts';
import { addScannedMarkedProduct, addToCart } from '../pos-cart/index.ts';
import { showToast } from '../pos-core/index.ts';
import { showPriceCheckResult } from '../pos-pricecheck/index.ts';
import { parseDataMatrix, registerName, trackMarkScanMiss } from './data-matrix.ts';
import { _clearPosSearchInput, runForEntry, type SearchEntry } from './field.ts';
import { getProductByBarcode, searchProducts } from './lookup.ts';
import { showSearchResults } from './results.ts';
import { parseWeightBarcode } from './weight-sticker.ts';

export async function _processSearchQuery(entry: SearchEntry): Promise<void> {
  const link = readAdvertisingLink(entry.query);
  if (link) {
    runForEntry(entry, () => refuseAdvertisingLink(entry.query, link.host));
    return;
  }
  const mark = parseDataMatrix(entry.query);
  try {
    const found = await findProducts(mark?.barcode ?? entry.query);
    if (found.length === 0 && !mark && mayCreateProduct(entry)) await quickAddProduct(entry);
    else runForEntry(entry, () => handleFoundProducts(entry, found, mark));
  } catch (error) {
    console.error('[search]', error);
    runForEntry(entry, () => endSearchWithNotice('Ошибка поиска', 'error'));
  }
}

/** The product with exactly this code, else everything that the text fits. */
async function findProducts(text: string): Promise<Product[]> {
  const exact = await getProductByBarcode(text);
  if (exact) return [exact];
  const matching = await searchProducts(text);
  return hasBarcodeFormat(text)
    ? matching.filter((product) => !isInsideLongerBarcode(product.barcode, text))
    : matching;
}

/** A short barcode also stands inside longer ones of other goods; with nothing but zeros around it is the same. */
function isInsideLongerBarcode(barcode: string | undefined, code: string): boolean {
  const [before, after] = (barcode ?? '').split(code);
  return after !== undefined && /[^0]/.test(before + after);
}

const isTypedNumber = ({ query, isScan }: SearchEntry) => !isScan && /^\d+$/.test(query);

/** Money that she has typed before F12 also stands within barcodes. Who means a product types the end of its code. */
function mayBeMoney(entry: SearchEntry, { barcode, name }: Product): boolean {
  const { query } = entry;
  const isWithin = Boolean(barcode?.includes(query)) && !barcode.endsWith(query);
  return isTypedNumber(entry) && isWithin && !name.includes(query);
}

function handleFoundProducts(entry: SearchEntry, found: Product[], mark: MarkCode | null): void {
  const [product] = found;
  if (!product) {
    if (mark) trackMarkScanMiss('pos.mark.not_found', mark);
    endSearchWithNotice(mark ? `Товар не найден (ШК: ${mark.barcode})` : 'Товар не найден', 'warning');
  } else if (found.length > 1 || mayBeMoney(entry, product)) {
    if (mark) reportAmbiguousMark(found.length, mark);
    showSearchResults(found, mark);
    // What she types or scans next is a number of its own, not the rest of this one. It may have begun already.
    const field = searchField();
    if (isTypedNumber(entry) && field?.value === entry.query) field.select();
  } else if (entry.isPriceCheck) showPriceCheckResult(product);
  else if (mark) addScannedMarkedProduct(product, mark);
  else addToCart(product);
}

function reportAmbiguousMark(found: number, mark: MarkCode): void {
  trackMarkScanMiss('pos.mark.ambiguous', mark, { found });
  if (mark.markSafe) return;
  showToast(
    'Код маркировки не распознан — товар добавится без марки. Проверьте раскладку клавиатуры, нужна английская.',
    'warning',
  );
}

function refuseAdvertisingLink(query: string, host: string): void {
  trackEvent('pos.scan.qr_url', { register: registerName(), host, len: query.length });
  const site = host && ` (${host})`;
  showToast(
    `Это рекламный QR-код${site}, а не код товара. Отсканируйте штрихкод с полосками или маленький квадратный код маркировки`,
    'warning',
    6000,
  );
  _clearPosSearchInput();
}

function endSearchWithNotice(message: string, kind: 'error' | 'warning'): void {
  showToast(message, kind);
  _clearPosSearchInput();
}

/** A label of the scales has the price of its bag alone: that of the next one would be another. */
function mayCreateProduct({ query, mayCreate }: SearchEntry): boolean {
  const isCode = /^\d{4,13}$/.test(query) && !parseWeightBarcode(query);
  return mayCreate && Boolean(shopRules().quick_add_product_enabled) && isCode;
}

/** Goods that nobody entered yet can be sold at once: the server makes a card, the cashier sets the price. */
async function quickAddProduct(entry: SearchEntry): Promise<void> {
  const path = `/api/pos/quick-add/${encodeURIComponent(entry.query)}`;
  const { ok, status, answer, failure } = await askServer<Product>(path, { method: 'POST' });
  // A refusal needs no readable word. It may be the second answer: the browser can ask twice by itself.
  if (failure && status < 400) {
    console.error('[search] quick add:', failure);
    runForEntry(entry, () => endSearchWithNotice('Ошибка при добавлении товара', 'error'));
    return;
  }
  const product = ok ? (answer as Product) : await getProductByBarcode(entry.query);
  runForEntry(entry, () => {
    if (!product) {
      endSearchWithNotice('Товар не найден', 'warning');
      return;
    }
    if (entry.isPriceCheck) showPriceCheckResult(product);
    else addToCart(product);
    showToast(`${product.quick_added === true ? 'Товар создан' : 'Товар найден'}: ${product.name}`);
  });
}
