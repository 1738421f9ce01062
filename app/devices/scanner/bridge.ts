/*
 * Ties the name of each scanner message to its types: requests carry the shape of their payload
 * and answer, pushes only that of what is sent. No scanner logic runs here.
 */
import { declarePush, declareRequest } from '../../bridge/declare.ts';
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

/**
 * `PortList` has no failed form, so a failed listing can only look empty, while the answers for
 * devices, probe and search can carry an error.
 */
export const scannerRequests = {
  'scanner:get-config': declareRequest<() => ScannerConfig>(),
  'scanner:save-config': declareRequest<(payload?: Partial<ScannerChoice>) => ScannerApplied>([{}]),
  'scanner:status': declareRequest<() => ScannerStatus>(),
  'scanner:list-ports': declareRequest<() => PortList>(),
  'scanner:list-devices': declareRequest<() => InputDeviceList>(),
  'scanner:probe': declareRequest<(opts?: ProbeOptions) => ScannerProbeResult>([{}]),
  'scanner:find': declareRequest<(opts?: FindOptions) => ScannerFindResult>([{}]),
};

export const scannerPushes = {
  'scanner:code': declarePush<ScannerCode>(),
  /** The open port was lost, for example because the cable was pulled out. */
  'scanner:lost': declarePush<{ port: string }>(),
};
