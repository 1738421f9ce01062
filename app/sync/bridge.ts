import { ask, push } from '../bridge/declare.ts';
import type { IpcResult, SyncResult } from '../records/result.ts';

export const syncRequests = {
  'sync-products': ask<() => SyncResult>(),
  'smart-sync-products': ask<() => SyncResult>(),
  'sync-stock': ask<() => SyncResult>(),
  'sync-quick-products': ask<() => SyncResult>(),
  'sync-shift-sales': ask<() => SyncResult>(),
  'force-sync-all': ask<() => IpcResult>(),
  'sync-offline-sales': ask<() => SyncResult>(),
  'sync-debt-payments': ask<() => SyncResult>(),
};

export const syncPushes = {
  'sync-complete': push<{ message?: string }>(),
  'sync-progress': push<{ stage: 'critical_sent' | 'complete'; message: string; lastSync?: string | null }>(),
};
