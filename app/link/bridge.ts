import { ask, push } from '../bridge/declare.ts';
import type { DebugEvent, OnlineStatus } from '../records/status.ts';

export const linkRequests = {
  'get-online-status': ask<() => OnlineStatus>(),
  'check-connection': ask<() => OnlineStatus>(),
  'conn-doubt': ask<(source: string) => { probed: boolean }>(),
  'toggle-force-offline': ask<() => { forceOffline: boolean; online: boolean }>(),
};

export const linkPushes = {
  'pos-debug-event': push<DebugEvent>(),
  'session-invalid': push<{ message: string }>(),
  'auto-online-check': push<void>(),
  'online-status-changed': push<OnlineStatus>(),
  'pos-ver': { ...push<{ sig: string }>(), single: true as const },
};
