import type { Host, Sync } from '../host.ts';
import { isUnparsedList } from '../records/long-list.ts';
import { errorText, type SyncResult } from '../records/result.ts';
import { askServer } from '../server/ask-server.ts';
import { steadyNow } from '../steady-clock.ts';
import { ensureStored } from './ensure-stored.ts';
import { reportUnusableRows } from './unusable-rows.ts';

type StockHost = Pick<Host, 'state' | 'config' | 'http' | 'database' | 'telemetry'>;

const PATH = '/api/cashier-app/stock';
const TIMEOUT_MS = 10_000;
const STOCK_META_PING_INTERVAL_MS = 300_000;

/**
 * The till needs the stock only while the shop forbids sales without stock. So the stock is downloaded only
 * then. Download it after the uploads, so that the server's stock includes what this till has sold.
 */
export function createStockSync(host: StockHost): Pick<Sync, 'syncStock' | 'syncStockIfNeeded'> {
  let lastStockMetaPingAt = 0;

  /**
   * With `metaOnly`, the till only asks whether the shop forbids sales without stock, and downloads no list.
   */
  async function syncStock({ metaOnly = false } = {}): Promise<SyncResult> {
    if (!host.state.isOnline) return { success: false, error: 'offline' };
    const { database } = host;
    try {
      const since = await database.getStockLastSyncedAt();
      const mark = since ? `?since=${encodeURIComponent(since)}` : '';
      const query = metaOnly ? '?meta_only=true' : mark;
      const answer = await askServer(host, PATH + query, {
        timeout: TIMEOUT_MS,
        store: false,
        unparsedList: 'stock',
      });
      if (!answer.success) return { success: false, error: answer.error || 'invalid response' };

      let turnedOn = false;
      if (answer.pos_block_sale_without_stock !== undefined) {
        const on = Boolean(answer.pos_block_sale_without_stock);
        turnedOn = (await database.setPosBlockSaleWithoutStock(on)).transitionToTrue;
      }
      const hasRows = isUnparsedList(answer.stock) && answer.stock.jsonParts.length > 0;
      const { count } = hasRows
        ? reportUnusableRows(host, 'stock', await ensureStored(database.updateStockBatch(answer.stock)))
        : { count: 0 };
      // If the shop has just begun to forbid sales without stock, the stock mark must stay empty, so that the
      // whole list comes next.
      if (answer.server_time && !metaOnly && !turnedOn) {
        await database.setStockLastSyncedAt(answer.server_time);
      }
      return {
        success: true,
        count,
        incremental: Boolean(answer.incremental),
        meta_only: Boolean(answer.meta_only),
      };
    } catch (error) {
      host.telemetry.trackSyncError('stock', PATH, error);
      return { success: false, error: errorText(error) };
    }
  }

  /**
   * All scheduled stock downloads call this function. While sales without stock are allowed, it only asks
   * every five minutes whether this has changed.
   */
  async function syncStockIfNeeded(reason: string): Promise<SyncResult> {
    if (await host.database.getPosBlockSaleWithoutStock()) return syncStock();
    const now = steadyNow();
    if (now - lastStockMetaPingAt < STOCK_META_PING_INTERVAL_MS) {
      return { success: true, skipped: true, reason: `block_off_${reason}` };
    }
    lastStockMetaPingAt = now;
    return syncStock({ metaOnly: true });
  }

  return { syncStock, syncStockIfNeeded };
}
