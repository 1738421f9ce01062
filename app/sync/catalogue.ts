import type { Host, ServerAnswer, Sync } from '../host.ts';
import { isUnparsedList, type LongList, readInBatches } from '../records/long-list.ts';
import type { BundleChoice, BundleItem, Product } from '../records/product.ts';
import { errorText, type SyncResult } from '../records/result.ts';
import { httpStatus, isSuccess } from '../server/answer.ts';
import { askServer } from '../server/ask-server.ts';
import { createTaskQueue } from '../task-queue.ts';
import { ensureStored } from './ensure-stored.ts';
import { applyShopRules } from './shop-rules.ts';
import { reportUnusableRows } from './unusable-rows.ts';

type CatalogueHost = Pick<Host, 'state' | 'config' | 'http' | 'database' | 'telemetry'>;

const FULL_PATH = '/api/cashier-app/products';
const HASH_PATH = '/api/cashier-app/products/hash';
const INCREMENTAL_PATH = '/api/cashier-app/products/incremental';
const FULL_TIMEOUT_MS = 60_000;
// Short, because an unreachable server must not delay the sync for long.
const HASH_TIMEOUT_MS = 3_000;
const NO_PRODUCTS_ERROR = 'Ошибка получения товаров';

/** Downloads the shop's catalogue, from which the till sells when it is offline. */
export function createCatalogueSync(
  host: CatalogueHost,
): Pick<Sync, 'syncProductsFromServer' | 'smartSyncProducts'> {
  const runInTurn = createTaskQueue();

  /** The id of the store for which the server would answer a request now. */
  const currentStoreId = () => String(host.http.shopHeaders(host.config.load())['X-Store-Id']);

  /**
   * Stores one answer at a time. Otherwise the hash of one answer could be stored with the catalogue of
   * another.
   */
  function storeAnswerInTurn(
    store: string,
    answer: ServerAnswer,
    work: () => Promise<SyncResult>,
  ): Promise<SyncResult> {
    return runInTurn(async () => {
      const { moved } = await host.database.setCatalogueStore(store);
      // Since this delta was requested, the catalogue of another store was stored. The delta does not fit it.
      if (moved && answer.is_incremental) return { success: false, error: NO_PRODUCTS_ERROR };
      return reportUnusableRows(host, 'products', await work());
    });
  }

  async function syncProductsFromServer(): Promise<SyncResult> {
    try {
      const store = currentStoreId();
      const answer = await askServer(host, FULL_PATH, { timeout: FULL_TIMEOUT_MS, unparsedList: 'products' });
      if (!answer.success || !isUnparsedList(answer.products)) {
        return { success: false, error: answer.error || NO_PRODUCTS_ERROR };
      }
      if (answer.timezone) {
        host.state.shopTimezone = answer.timezone;
        await host.database.saveTimezone(answer.timezone);
      }
      return await storeAnswerInTurn(store, answer, async () => {
        const result = await storeWholeCatalogue(host, answer);
        await applyShopRules(host, answer);
        return result;
      });
    } catch (error) {
      return reportFailure('products_full', FULL_PATH, error);
    }
  }

  /** `serverMark` is the server's catalogue hash, if the caller already has it. */
  async function smartSyncProducts(serverMark?: string | null): Promise<SyncResult> {
    try {
      const store = currentStoreId();
      await host.database.setCatalogueStore(store);
      const { needsSync, serverHash } = await checkProductsNeedSync(serverMark);
      if (!needsSync) return { success: true, skipped: true, reason: 'hash_match' };

      const since = await host.database.getLastSyncTimestamp();
      const ask = async (query: string): Promise<ServerAnswer> => {
        // The till has moved to another store meanwhile. The next run starts again for that store.
        if (currentStoreId() !== store) return { success: false, error: NO_PRODUCTS_ERROR };
        return askServer(host, INCREMENTAL_PATH + query, { unparsedList: 'products' });
      };
      let answer = await ask(since ? `?since=${encodeURIComponent(since)}` : '');
      // After a download of the whole catalogue, `since` is its `server_time`. Some servers may refuse this
      // value here, so ask without it. A gateway error (above 500) says nothing about `since`.
      if (since && !answer.success && httpStatus(answer) <= 500) answer = await ask('');
      if (!answer.success) return { success: false, error: answer.error };
      // An answer without products must not be stored as a whole catalogue, because this would delete all
      // products.
      if (!answer.is_incremental && !isUnparsedList(answer.products))
        return { success: false, error: NO_PRODUCTS_ERROR };

      return await storeAnswerInTurn(store, answer, async () => {
        const { complete, ...result } = answer.is_incremental
          ? await storeCatalogueDelta(host, answer)
          : { ...(await storeWholeCatalogue(host, answer)), complete: true };
        await applyShopRules(host, answer);
        if (serverHash && result.success && complete) await host.database.saveProductsHash(serverHash);
        return result;
      });
    } catch (error) {
      return reportFailure('products_incremental', INCREMENTAL_PATH, error);
    }
  }

  /** If the server's hash is unknown, only a download can show what has changed. */
  async function checkProductsNeedSync(serverMark?: string | null) {
    const serverHash = serverMark || (await requestHash());
    const needsSync = !serverHash || serverHash !== (await host.database.getProductsHash());
    return { needsSync, serverHash };
  }

  async function requestHash(): Promise<string | null> {
    try {
      const answer = await askServer(host, HASH_PATH, { timeout: HASH_TIMEOUT_MS, store: false });
      return isSuccess(answer) ? answer.hash || null : null;
    } catch (error) {
      console.error('Хеш каталога не получен:', errorText(error));
      return null;
    }
  }

  function reportFailure(stage: string, path: string, error: unknown): SyncResult {
    host.telemetry.trackSyncError(stage, path, error);
    return { success: false, error: errorText(error) };
  }

  return { syncProductsFromServer, smartSyncProducts };
}

async function storeWholeCatalogue({ database }: CatalogueHost, answer: ServerAnswer): Promise<SyncResult> {
  const result = await database.syncProducts(
    answer.products,
    answer.bundle_items || [],
    answer.bundle_choices || [],
    answer.server_time,
  );
  if (!result.success) return { ...result };
  // Store this rule before the stock mark, because turning the rule on deletes the mark. The mark is valid,
  // because this catalogue contains the whole stock.
  if (answer.pos_block_sale_without_stock !== undefined) {
    await database.setPosBlockSaleWithoutStock(Boolean(answer.pos_block_sale_without_stock));
  }
  if (answer.server_time) await database.setStockLastSyncedAt(answer.server_time);
  return { ...result };
}

/**
 * `complete` is false if a part of the delta could not be stored. The till must then ask for this delta
 * again.
 */
async function storeCatalogueDelta(
  { database }: CatalogueHost,
  answer: ServerAnswer,
): Promise<SyncResult & { complete: boolean }> {
  const products: LongList<Product> = answer.products || [];
  let complete = true;
  try {
    await replaceBundleParts(database, products, answer);
  } catch (error) {
    complete = false;
    console.error('Состав наборов не обновлён:', errorText(error));
  }
  const mark = complete ? answer.sync_timestamp : null;
  return { ...(await database.syncProductsIncremental(products, answer.all_product_ids, mark)), complete };
}

/**
 * The server sends all parts of each bundle in the answer. If a bundle has no parts there, the stored ones
 * are deleted.
 */
async function replaceBundleParts(
  database: Host['database'],
  products: LongList<Product>,
  answer: ServerAnswer,
): Promise<void> {
  // Older servers send no components. The stored components must then stay.
  const items: BundleItem[] | null = Array.isArray(answer.bundle_items) ? answer.bundle_items : null;
  const choices: BundleChoice[] = answer.bundle_choices || [];
  const bundles = new Set<number>();
  for await (const chunk of readInBatches(products)) {
    for (const product of chunk) if (product?.is_bundle && product.id) bundles.add(product.id);
  }
  for (const part of [...choices, ...(items ?? [])]) if (part?.bundle_id) bundles.add(part.bundle_id);
  if (bundles.size === 0) return;
  if (items) await ensureStored(database.replaceBundleItemsForBundles([...bundles], items));
  await ensureStored(database.replaceBundleChoicesForBundles([...bundles], choices));
}
