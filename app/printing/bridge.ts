import { ask, at, push } from '../bridge/declare.ts';
import type { DeviceResult, Loose, LooseResult } from '../records/result.ts';

export const printRequests = {
  'get-printers': ask<() => unknown>(),
  'print-receipt': ask<(options: Loose) => LooseResult>(),
  'test-print': ask<(opts?: Loose) => LooseResult>(),
  'print:get-config': ask<() => LooseResult>(),
  'print:save-config': ask<(patch?: Loose) => LooseResult>([{}]),
  'printer:census': ask<(opts?: Loose) => LooseResult>([{}]),
  'printer:purge': ask<(opts?: Loose) => LooseResult>([{}]),
  'print:escpos-get': ask<() => LooseResult>(),
  'print:escpos-save': ask<(req?: Loose) => LooseResult>([{}]),
  'escpos:probe': ask<(opts?: Loose) => DeviceResult>([{}]),
  'escpos:print-doc': ask<(payload?: Loose) => DeviceResult>([{}]),
  'escpos:codepage-dump': ask<(opts?: Loose) => DeviceResult>([{}]),
  'escpos:raw': ask<(opts?: Loose) => DeviceResult>([{}]),
  'escpos:status': ask<() => DeviceResult>(),
};

export const printPushes = {
  'print-queue-problem': at('printer.onQueueProblem', push<Loose>()),
};
