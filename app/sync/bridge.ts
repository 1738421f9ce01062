/*
 * Lists the requests and pushes of the sync by name, with nothing but their types: a request has
 * the signature of its handler, which takes no arguments and returns a result, and a push has the
 * type of its payload.
 */
import { declarePush, declareRequest } from '../bridge/declare.ts';
import type { IpcResult, SyncResult } from '../records/result.ts';

export const syncRequests = {
  'sync-products': declareRequest<() => SyncResult>(),
  'smart-sync-products': declareRequest<() => SyncResult>(),
  'sync-stock': declareRequest<() => SyncResult>(),
  'sync-quick-products': declareRequest<() => SyncResult>(),
  'sync-shift-sales': declareRequest<() => SyncResult>(),
  'force-sync-all': declareRequest<() => IpcResult>(),
  'sync-offline-sales': declareRequest<() => SyncResult>(),
  'sync-debt-payments': declareRequest<() => SyncResult>(),
};

export const syncPushes = {
  'sync-complete': declarePush<{ message?: string }>(),
  'sync-progress': declarePush<{
    stage: 'critical_sent' | 'complete';
    message: string;
    lastSync?: string | null;
  }>(),
};
