/*
 * Declares the names, arguments and answers of the requests about the customer display, which
 * `addDisplay` handles under the same names. `show-amount` and `show-text` differ here in their
 * argument, but one driver method answers both, so both are cut to eight characters.
 */
import { declareRequest } from '../../bridge/declare.ts';
import type { PortList } from '../records.ts';
import type { DisplayAnswer, DisplayConfig, DisplayFailure, DisplayStatus } from './records.ts';

export const displayRequests = {
  'customer-display:get-config': declareRequest<() => DisplayConfig>(),
  'customer-display:save-config': declareRequest<(payload: Partial<DisplayConfig>) => DisplayAnswer>(),
  'customer-display:list-ports': declareRequest<() => PortList>(),
  'customer-display:status': declareRequest<() => DisplayStatus>(),
  'customer-display:show-amount': declareRequest<(value: number | string) => DisplayFailure>(),
  'customer-display:show-text': declareRequest<(text: string) => DisplayFailure>(),
  'customer-display:clear': declareRequest<() => DisplayFailure>(),
  'customer-display:test': declareRequest<(opts?: { port?: string }) => DisplayAnswer>([{}]),
};
