/** Looks up a scanned code, or a text that was confirmed with Enter, and usually adds the goods. */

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
import { getProductByBarcode, searchProducts, withPrice } from './lookup.ts';
import { showSearchResults } from './results.ts';
import { parseWeightBarcode } from './weight-sticker.ts';

/** Longer than usual, because only the server can create a product. */
const CREATE_TIMEOUT_MS = 5000;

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

/**
 * Finds the product with exactly this code. If there is none, finds all products that match the text, but no
 * product whose longer barcode only contains the code.
 */
async function findProducts(text: string): Promise<Product[]> {
  const exact = await getProductByBarcode(text);
  if (exact) return [exact];
  const matching = await searchProducts(text);
  const sticker = parseWeightBarcode(text);
  // A weight sticker begins with the product's barcode. In the catalogue, zeros may stand before it.
  if (sticker)
    return matching.filter(({ barcode }) => barcode?.replace(/^0+/, '').startsWith(sticker.baseBarcode));
  return hasBarcodeFormat(text)
    ? matching.filter((product) => !isInsideLongerBarcode(product.barcode, text))
    : matching;
}

/**
 * A short barcode can also be a part of another product's longer barcode. With only zeros around it, it is
 * the same barcode.
 */
function isInsideLongerBarcode(barcode: string | undefined, code: string): boolean {
  const [before, after] = (barcode ?? '').split(code);
  return after !== undefined && /[^0]/.test(before + after);
}

const isTypedNumber = ({ query, isScan }: SearchEntry) => !isScan && /^\d+$/.test(query);

/**
 * The number may be a sum of money that was typed before F12, and only by chance a part of this barcode. A
 * cashier who means a product types the end of its barcode.
 */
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
    // Select the number, so that the next number replaces it and is not added to it. If the field has another
    // text by now, the next number has already begun.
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

/**
 * A label of the scales shows the price of one bag only. If a product was created from it, every other bag
 * would cost the same.
 */
function mayCreateProduct({ query, mayCreate }: SearchEntry): boolean {
  const isCode = /^\d{4,13}$/.test(query) && !parseWeightBarcode(query);
  return mayCreate && Boolean(shopRules().quick_add_product_enabled) && isCode;
}

/**
 * Goods that are not in the catalogue can be sold immediately: the server creates a product card, and the
 * cashier sets the price.
 */
async function quickAddProduct(entry: SearchEntry): Promise<void> {
  const path = `/api/pos/quick-add/${encodeURIComponent(entry.query)}`;
  const { ok, status, answer, failure } = await askServer<Product>(path, {
    method: 'POST',
    timeoutMs: CREATE_TIMEOUT_MS,
  });
  // A status from 400 is a refusal, even if its text can't be read. The browser may have sent the request
  // twice by itself, and the first one may have created the product. So look the product up.
  if (failure && status < 400) {
    console.error('[search] quick add:', failure);
    runForEntry(entry, () => endSearchWithNotice('Ошибка при добавлении товара', 'error'));
    return;
  }
  const product = ok ? withPrice(answer as Product) : await getProductByBarcode(entry.query);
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
