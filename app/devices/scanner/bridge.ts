import { ask, push } from '../../bridge/declare.ts';
import type { PortList } from '../records.ts';
import type {
  FindOptions,
  InputDeviceList,
  ProbeOptions,
  ScannerApplied,
  ScannerChoice,
  ScannerCode,
  ScannerConfig,
  ScannerFindResult,
  ScannerProbeResult,
  ScannerStatus,
} from './records.ts';

export const scannerRequests = {
  'scanner:get-config': ask<() => ScannerConfig>(),
  'scanner:save-config': ask<(payload?: Partial<ScannerChoice>) => ScannerApplied>([{}]),
  'scanner:status': ask<() => ScannerStatus>(),
  'scanner:list-ports': ask<() => PortList>(),
  'scanner:list-devices': ask<() => InputDeviceList>(),
  'scanner:probe': ask<(opts?: ProbeOptions) => ScannerProbeResult>([{}]),
  'scanner:find': ask<(opts?: FindOptions) => ScannerFindResult>([{}]),
};

export const scannerPushes = {
  'scanner:code': push<ScannerCode>(),
  /** The open port has gone, as when the cable is pulled. */
  'scanner:lost': push<{ port: string }>(),
};
