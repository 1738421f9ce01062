/**
 * Finds products by a code or a text, on the server or in the local database. `local-first.ts` decides which
 * is asked first.
 */

import type { Product, ProductRow } from '../../../../records/product.ts';
import { pause } from '../../../lib/pause.ts';
import { isDesktop } from '../../lib/context.ts';
import { askServer, type Reply, type RequestOptions, replyError } from '../../lib/server.ts';
import { trackEvent } from '../../lib/track-event.ts';
import { posConnDoubt, posNetErrKind, posWaitNote } from '../pos-core/index.ts';
import { askLocalCatalogue } from './early-lookup.ts';
import {
  _posLocalFallbackTimeout,
  _posScanServerFail,
  _posScanServerOk,
  avoidsSlowServer,
  isLocalDatabaseFirst,
} from './local-first.ts';
import { parseWeightBarcode, type WeightSticker } from './weight-sticker.ts';

/** After this time the local database answers, so that nobody waits longer for a price. */
const SCAN_SERVER_TIMEOUT_MS = 400;
/**
 * A browser has only six connections to the server. So if the server is slow, the last of many quick scans
 * has to wait until the first ones are answered.
 */
const BROWSER_SCAN_TIMEOUT_MS = 20_000;
/** A single answer can get lost although the server is well. So after this time a browser asks once more. */
const ASK_AGAIN_MS = 3000;

export async function getProductByBarcode(barcode: string): Promise<Product | null> {
  const sticker = parseWeightBarcode(barcode);
  const code = sticker?.baseBarcode ?? barcode;
  if (isLocalDatabaseFirst()) {
    if (avoidsSlowServer()) posWaitNote('scan_lw');
    const local = await findLocalProduct(code, sticker);
    if (local || !isOnline) return local;
    const product = await _serverHasProductByBarcode(code, _posLocalFallbackTimeout());
    if (!product) return null;
    reportLocalMiss({
      barcode: code,
      ...(sticker && { original_barcode: barcode }),
      is_weight: Boolean(sticker),
      server_product_id: product.id,
      server_product_name: String(product.name ?? '').slice(0, 100),
      source: 'local_by_barcode',
    });
    // So the next scan of this code finds the product in the local database.
    window.DesktopBridge?.upsertProductsOffline?.([product]).catch(() => undefined);
    return withStickerWeight(product, sticker);
  }

  const startedAt = performance.now();
  posWaitNote('scan_n');
  try {
    const reply = await (isDesktop()
      ? askServerForProduct(code, SCAN_SERVER_TIMEOUT_MS)
      : askFromBrowserForProduct(code));
    if (reply.ok || reply.status === 404) _posScanServerOk(startedAt);
    return withStickerWeight(productFromReply(reply), sticker);
  } catch (error) {
    posWaitNote(`scan_${posNetErrKind(error)}`);
    _posScanServerFail(error);
    return isDesktop() ? findLocalProduct(code, sticker) : null;
  }
}

export async function searchProducts(query: string, signal?: AbortSignal): Promise<Product[]> {
  const sticker = parseWeightBarcode(query);
  const text = sticker?.baseBarcode ?? query;
  if (isLocalDatabaseFirst()) {
    const local = await searchLocalProducts(text, sticker);
    if (local.length > 0 || !isOnline) return local;
    const products = await _serverSearchProducts(text, _posLocalFallbackTimeout());
    if (!products?.length) return [];
    reportLocalMiss({
      query: text,
      is_weight: Boolean(sticker),
      server_result_count: products.length,
      source: 'local_text_search',
    });
    return products.map((product) => withStickerWeight(product, sticker));
  }
  try {
    const products = await askServerForProducts(text, { signal });
    return products.map((product) => withStickerWeight(product, sticker));
  } catch (error) {
    posWaitNote(`search_${posNetErrKind(error)}`);
    posConnDoubt(error, 'search');
    return isDesktop() ? searchLocalProducts(text, sticker) : [];
  }
}

/** Returns null if neither the server nor the till knows the product. */
export async function getProductById(id: number): Promise<Product | null> {
  return (await getProductsByIds([id]))[0] ?? null;
}

/** Returns the products that the server or the till knows, in any order. Asks the server at most once. */
export async function getProductsByIds(ids: number[]): Promise<Product[]> {
  const fromServer = async (wanted: number[]) => {
    if (wanted.length === 0) return [];
    const question = { body: { ids: wanted } };
    const { answer } = await askServer<{ products: Product[] }>('/api/pos/products-by-ids', question);
    return (answer.products ?? []).map(withPrice);
  };
  const fromTill = async (wanted: number[]) => {
    const asked = wanted.map((id) => window.DesktopBridge?.getProductByIdOffline?.(id).catch(() => null));
    const answers = await Promise.all(asked);
    return answers.flatMap((answer) => (answer?.product ? [_localProductToPos(answer.product, null)] : []));
  };
  const isLocalFirst = isLocalDatabaseFirst();
  const found = await (isLocalFirst ? fromTill : fromServer)(ids);
  const missing = ids.filter((id) => !found.some((product) => product.id === id));
  if (!isLocalFirst) return [...found, ...(await fromTill(missing))];
  return isOnline ? [...found, ...(await fromServer(missing))] : found;
}

async function findLocalProduct(barcode: string, sticker: WeightSticker | null): Promise<Product | null> {
  const answer = await askLocalCatalogue(barcode);
  return answer.success && answer.product ? _localProductToPos(answer.product, sticker) : null;
}

async function searchLocalProducts(text: string, sticker: WeightSticker | null): Promise<Product[]> {
  const answer = await window.DesktopBridge!.searchProductsOffline!(text);
  return answer.success ? (answer.products ?? []).map((row) => _localProductToPos(row, sticker)) : [];
}

/** Makes a product from a row of the local database, as the server sends it, but without purchase costs. */
export function _localProductToPos(row: ProductRow, sticker: WeightSticker | null): Product {
  const { cost_price, name_lower, quick_name, stock_updated_at, updated_at, ...product } = row;
  return withStickerWeight(
    {
      ...product,
      unit: row.unit || 'шт.',
      is_weight_product: Boolean(row.is_weight_product),
      is_bundle: Boolean(row.is_bundle),
      is_universal: Boolean(row.is_universal),
      service_fee: Boolean(row.service_fee),
    },
    sticker,
  );
}

/** Call this for every product from the server, because some servers send the price only as `sale_price`. */
export function withPrice<Found extends Product>(product: Found): Found {
  return { ...product, price: product.price ?? product.sale_price ?? 0 };
}

/** Adds the weight from the label, so that it gets into the receipt together with the product. */
function withStickerWeight<Found extends Product | null>(
  product: Found,
  sticker: WeightSticker | null,
): Found {
  if (!product) return product;
  return { ...product, weight_from_barcode: sticker?.weight ?? product.weight_from_barcode ?? null };
}

function askServerForProduct(
  barcode: string,
  timeoutMs: number,
  signal?: AbortSignal,
): Promise<Reply<Product>> {
  return askServer(`/api/pos/product/${encodeURIComponent(barcode)}`, { timeoutMs, signal });
}

/** Returns the first answer, and cancels the other request. */
function askFromBrowserForProduct(barcode: string): Promise<Reply<Product>> {
  const cancel = new AbortController();
  const ask = () => askServerForProduct(barcode, BROWSER_SCAN_TIMEOUT_MS, cancel.signal);
  return Promise.race([ask(), pause(ASK_AGAIN_MS).then(ask)]).finally(() => cancel.abort());
}

/**
 * Returns null if the server doesn't have the product. Throws if the server has failed, because that says
 * nothing about the product.
 */
function productFromReply(reply: Reply<Product>): Product | null {
  if (reply.status === 404) return null;
  if (!reply.ok) throw replyError(reply);
  return reply.answer.error ? null : withPrice(reply.answer as Product);
}

async function askServerForProducts(text: string, options: RequestOptions): Promise<Product[]> {
  const path = `/api/pos/search?q=${encodeURIComponent(text)}`;
  const reply = await askServer<{ products: Product[] }>(path, options);
  if (!reply.ok) throw replyError(reply);
  return (reply.answer.products ?? []).map(withPrice);
}

/** Returns null also if the server did not answer. */
async function _serverHasProductByBarcode(barcode: string, timeoutMs: number): Promise<Product | null> {
  try {
    return productFromReply(await askServerForProduct(barcode, timeoutMs));
  } catch {
    return null;
  }
}

async function _serverSearchProducts(text: string, timeoutMs: number): Promise<Product[] | null> {
  return askServerForProducts(text, { timeoutMs }).catch(() => null);
}

/**
 * The server has a product that the local database lacks. This event shows the support which catalogue is
 * incomplete.
 */
async function reportLocalMiss(details: Record<string, unknown>): Promise<void> {
  if (!window.posDebugTrack) return;
  const database = await _collectDbInfoForDebug();
  trackEvent('pos.search.local_miss_server_has', {
    ...details,
    served_from_server: true,
    ...database,
  });
}

async function _collectDbInfoForDebug(): Promise<object> {
  try {
    const info = await window.DesktopBridge?.getDbInfo?.();
    return { ...info, settings: undefined };
  } catch {
    return {};
  }
}
