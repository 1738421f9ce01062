import { ask } from '../../bridge/declare.ts';
import type { Loose } from '../../records/result.ts';
import type { KaspiAnswer, RawResult, TerminalRecord } from '../../records/terminal.ts';

export const terminalRequests = {
  'terminal-request': ask<
    (terminal: TerminalRecord, path: string, params?: Loose | null, opts?: Loose | null) => KaspiAnswer
  >([null, null, null, null]),
  'terminal-raw-request': ask<(req?: Loose | null) => RawResult>([null]),
};
