/*
 * Uploads three logs from the local database: offline PIN checks, removed receipt lines and price
 * checks. Each goes through `uploadQueue`, which gets a function that reads the unsent rows and
 * one that sends them. Rows are marked as sent only after the server's answer has been matched to
 * them, so unconfirmed rows stay in the queue.
 */
import type { SyncResult } from '../../records/result.ts';
import { ensureStored } from '../ensure-stored.ts';
import { createPortionSender } from './portion-sender.ts';
import {
  matchRowsToEntries,
  sendRecords,
  toSyncResult,
  type UploadHost,
  uploadQueue,
} from './upload-queue.ts';

/** Uploads the log of offline checks of administrators' PINs. */
export async function syncAdminAuthorizations(host: UploadHost): Promise<SyncResult> {
  if (!host.state.isOnline) return { success: false, error: 'offline' };
  const path = '/api/cashier-app/sync-admin-authorizations';
  return uploadQueue(host, {
    path,
    stage: 'admin_authorizations',
    read: () => host.database.getUnsyncedAdminAuthorizations(),
    async send(log) {
      const authorizations = log.map((row) => ({
        local_id: row.local_id,
        admin_id: row.admin_id,
        cashier_id: row.cashier_id,
        action_type: row.action_type,
        details: row.details,
        success: Boolean(row.success),
        created_at: row.created_at,
      }));
      const answer = await sendRecords(host, path, { authorizations });
      // Marks only the rows paired with an entry of the answer. If one write rejects, the rows
      // after it stay unmarked.
      for (const [{ local_id }] of matchRowsToEntries(log, answer.synced)) {
        await ensureStored(host.database.markAdminAuthorizationSynced(local_id));
      }
      // This is the server's own count and not the number of rows marked above.
      return { success: true, synced: answer.count ?? 0 };
    },
  });
}

/** Uploads the log of lines that were removed from receipts. */
export function syncCancelledItems(host: UploadHost): Promise<SyncResult> {
  return syncItemLog(host, '/api/cashier-app/sync-cancelled-items', {
    read: () => host.database.getUnsyncedCancelledItems(),
    mark: (ids) => host.database.markCancelledItemsSynced(ids),
  });
}

/** Uploads the log of price checks. */
export function syncPriceChecks(host: UploadHost): Promise<SyncResult> {
  return syncItemLog(host, '/api/cashier-app/sync-price-checks', {
    read: () => host.database.getUnsyncedPriceChecks(),
    mark: (ids) => host.database.markPriceChecksSynced(ids),
  });
}

/**
 * Shared by both item logs, which differ only in their endpoint and database calls. For example,
 * 1200 rows without nested items go out as portions of 500, 500 and 200. Each portion is marked
 * before the next is sent, so a later failure does not undo the earlier ones.
 */
function syncItemLog(
  host: UploadHost,
  path: string,
  log: {
    read: () => Promise<{ local_id: number }[]>;
    mark: (ids: number[]) => Promise<{ success: boolean }>;
  },
): Promise<SyncResult> {
  return uploadQueue(host, {
    path,
    read: log.read,
    send: createPortionSender(async (items) => {
      // Some servers may read `id`, others `local_id`.
      const named = items.map((item) => ({ id: item.local_id, ...item }));
      const answer = await sendRecords(host, path, { items: named });
      await ensureStored(
        log.mark(matchRowsToEntries(items, answer.synced_ids).map(([item]) => item.local_id)),
      );
      return toSyncResult(answer);
    }),
  });
}
