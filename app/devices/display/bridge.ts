import { ask } from '../../bridge/declare.ts';
import type { DeviceResult, Loose } from '../../records/result.ts';

export const displayRequests = {
  'customer-display:get-config': ask<() => DeviceResult>(),
  'customer-display:save-config': ask<(payload: Loose) => DeviceResult>(),
  'customer-display:list-ports': ask<() => DeviceResult>(),
  'customer-display:status': ask<() => DeviceResult>(),
  'customer-display:show-amount': ask<(value: number) => DeviceResult>(),
  'customer-display:show-text': ask<(text: string) => DeviceResult>(),
  'customer-display:clear': ask<() => DeviceResult>(),
  'customer-display:test': ask<(opts?: Loose) => DeviceResult>([{}]),
};
