import { ask } from '../../bridge/declare.ts';
import type { Loose } from '../../records/result.ts';
import type { KaspiAnswer, RawRequest, RawResult, TerminalRecord } from '../../records/terminal.ts';

export const terminalRequests = {
  'terminal-request': ask<
    (
      terminal: TerminalRecord,
      path: string,
      params?: Loose | null,
      opts?: { timeoutMs?: number } | null,
    ) => KaspiAnswer
  >([null, null, null, null]),
  'terminal-raw-request': ask<(req?: RawRequest | null) => RawResult>([null]),
};
