import { ask } from '../../bridge/declare.ts';
import type { DeviceResult, Loose } from '../../records/result.ts';

export const terminalRequests = {
  'terminal-request': ask<
    (terminal: Loose, path: string, params?: Loose | null, opts?: Loose | null) => DeviceResult
  >([null, null, null, null]),
  'terminal-raw-request': ask<(req?: Loose | null) => DeviceResult>([null]),
};
