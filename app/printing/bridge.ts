/*
 * Declares the signatures of the printing requests and of the push about queue problems. No
 * printing happens here: the two tables only tie a name to the types that travel under it, and
 * those types come from the printing records. Code that uses a request or a push must use its key
 * exactly as written.
 */
import { declarePush, declareRequest, withPath } from '../bridge/declare.ts';
import type { IpcResult, ListResult } from '../records/result.ts';
import type { DumpOptions } from './escpos/codepage-sheets.ts';
import type { ProbeOptions } from './escpos/probe-sheet.ts';
import type {
  DirectRequest,
  EscposRecord,
  EscposSaveRequest,
  EscposSaveResult,
  PrintDocRequest,
  RawPrintStatus,
  RawSendResult,
} from './escpos/records.ts';
import type {
  CensusResult,
  Printer,
  PrintRequest,
  PrintResult,
  PrintSettings,
  PrintSettingsPatch,
  PurgeResult,
  QueueProblem,
  TestPrintRequest,
} from './records.ts';

/**
 * The type argument gives a request's parameters and its answer. Entries that pass `[{}]` take one
 * optional object, and the list holds one entry for that one parameter. An optional parameter does
 * not always come with such a list: `test-print` has none.
 */
export const printRequests = {
  'get-printers': declareRequest<() => ListResult<'printers', Printer>>(),
  'print-receipt': declareRequest<(request: PrintRequest) => PrintResult>(),
  'test-print': declareRequest<(request?: TestPrintRequest) => PrintResult>(),
  'print:get-config': declareRequest<() => PrintSettings | null>(),
  'print:save-config': declareRequest<(patch?: PrintSettingsPatch) => PrintSettings>([{}]),
  'printer:census': declareRequest<(opts?: { ids?: boolean }) => CensusResult>([{}]),
  'printer:purge': declareRequest<(opts?: { printerName?: string }) => PurgeResult>([{}]),
  'print:escpos-get': declareRequest<() => EscposRecord | null>(),
  'print:escpos-save': declareRequest<(req?: EscposSaveRequest) => EscposSaveResult>([{}]),
  'escpos:probe': declareRequest<(opts?: DirectRequest<ProbeOptions>) => RawSendResult>([{}]),
  'escpos:print-doc': declareRequest<(payload?: PrintDocRequest) => RawSendResult>([{}]),
  'escpos:codepage-dump': declareRequest<(opts?: DirectRequest<DumpOptions>) => RawSendResult>([{}]),
  'escpos:raw': declareRequest<(opts?: DirectRequest<{ base64?: string }>) => RawSendResult>([{}]),
  'escpos:status': declareRequest<() => IpcResult & { status?: RawPrintStatus }>(),
};

/**
 * A push goes without an answer type, so only its payload is declared.
 */
export const printPushes = {
  'print-queue-problem': withPath('printer.onQueueProblem', declarePush<QueueProblem>()),
};
