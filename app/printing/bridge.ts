import { ask, at, push } from '../bridge/declare.ts';
import type { IpcResult, ListResult } from '../records/result.ts';
import type { ProbeOptions } from './escpos/probe-sheet.ts';
import type {
  DirectRequest,
  EscposRecord,
  EscposSave,
  EscposSaved,
  PrintDocRequest,
  RawPrintStatus,
  RawSendResult,
} from './escpos/records.ts';
import type { DumpOptions } from './escpos/table-sheets.ts';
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

export const printRequests = {
  'get-printers': ask<() => ListResult<'printers', Printer>>(),
  'print-receipt': ask<(request: PrintRequest) => PrintResult>(),
  'test-print': ask<(request?: TestPrintRequest) => PrintResult>(),
  'print:get-config': ask<() => PrintSettings | null>(),
  'print:save-config': ask<(patch?: PrintSettingsPatch) => PrintSettings>([{}]),
  'printer:census': ask<(opts?: { ids?: boolean }) => CensusResult>([{}]),
  'printer:purge': ask<(opts?: { printerName?: string }) => PurgeResult>([{}]),
  'print:escpos-get': ask<() => EscposRecord | null>(),
  'print:escpos-save': ask<(req?: EscposSave) => EscposSaved>([{}]),
  'escpos:probe': ask<(opts?: DirectRequest<ProbeOptions>) => RawSendResult>([{}]),
  'escpos:print-doc': ask<(payload?: PrintDocRequest) => RawSendResult>([{}]),
  'escpos:codepage-dump': ask<(opts?: DirectRequest<DumpOptions>) => RawSendResult>([{}]),
  'escpos:raw': ask<(opts?: DirectRequest<{ base64?: string }>) => RawSendResult>([{}]),
  'escpos:status': ask<() => IpcResult & { status?: RawPrintStatus }>(),
};

export const printPushes = {
  'print-queue-problem': at('printer.onQueueProblem', push<QueueProblem>()),
};
