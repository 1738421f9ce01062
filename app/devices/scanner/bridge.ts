import { ask, push } from '../../bridge/declare.ts';
import type { DeviceResult, Loose } from '../../records/result.ts';

export const scannerRequests = {
  'scanner:get-config': ask<() => DeviceResult>(),
  'scanner:save-config': ask<(payload?: Loose) => DeviceResult>([{}]),
  'scanner:status': ask<() => DeviceResult>(),
  'scanner:list-ports': ask<() => DeviceResult>(),
  'scanner:list-devices': ask<() => DeviceResult>(),
  'scanner:probe': ask<(opts?: Loose) => DeviceResult>([{}]),
  'scanner:find': ask<(opts?: Loose) => DeviceResult>([{}]),
};

export const scannerPushes = {
  'scanner:code': push<Loose>(),
};
