import { ask, at, push } from '../bridge/declare.ts';
import type { DeviceResult, ListResult, Loose, LooseResult } from '../records/result.ts';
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
  'print:escpos-get': ask<() => LooseResult>(),
  'print:escpos-save': ask<(req?: Loose) => LooseResult>([{}]),
  'escpos:probe': ask<(opts?: Loose) => DeviceResult>([{}]),
  'escpos:print-doc': ask<(payload?: Loose) => DeviceResult>([{}]),
  'escpos:codepage-dump': ask<(opts?: Loose) => DeviceResult>([{}]),
  'escpos:raw': ask<(opts?: Loose) => DeviceResult>([{}]),
  'escpos:status': ask<() => DeviceResult>(),
};

export const printPushes = {
  'print-queue-problem': at('printer.onQueueProblem', push<QueueProblem>()),
};
