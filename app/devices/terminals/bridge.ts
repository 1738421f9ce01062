/*
 * Declares the two terminal requests that pages can make. The type argument gives each one's
 * parameters and answer, and the list has one null per parameter: four and one.
 */
import { declareRequest } from '../../bridge/declare.ts';
import type { UnknownRecord } from '../../records/result.ts';
import type { KaspiAnswer, RawRequest, RawResult, TerminalRecord } from '../../records/terminal.ts';

export const terminalRequests = {
  'terminal-request': declareRequest<
    (
      terminal: TerminalRecord,
      path: string,
      params?: UnknownRecord | null,
      opts?: { timeoutMs?: number } | null,
    ) => KaspiAnswer
  >([null, null, null, null]),
  'terminal-raw-request': declareRequest<(req?: RawRequest | null) => RawResult>([null]),
};
