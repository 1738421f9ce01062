/*
 * Declares the requests that pages can make about the connection and the messages pushed to them.
 * It holds names and types, no behaviour: the type arguments fix what a request takes and returns,
 * and what a message carries.
 */
import { declarePush, declareRequest } from '../bridge/declare.ts';
import type { DebugEvent, OnlineStatus } from '../records/status.ts';

export const linkRequests = {
  'get-online-status': declareRequest<() => OnlineStatus>(),
  'check-connection': declareRequest<() => OnlineStatus>(),
  'conn-doubt': declareRequest<(source: string) => { probed: boolean }>(),
  'toggle-force-offline': declareRequest<() => { forceOffline: boolean; online: boolean }>(),
};

export const linkPushes = {
  'pos-debug-event': declarePush<DebugEvent>(),
  'session-invalid': declarePush<{ message: string }>(),
  'auto-online-check': declarePush<void>(),
  'online-status-changed': declarePush<OnlineStatus>(),
  'pos-ver': { ...declarePush<{ sig: string }>(), single: true as const },
};
