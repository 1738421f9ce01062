import { ask } from '../../bridge/declare.ts';
import type { PortList } from '../records.ts';
import type { DisplayAnswer, DisplayConfig, DisplayStatus, Unsent } from './records.ts';

export const displayRequests = {
  'customer-display:get-config': ask<() => DisplayConfig>(),
  'customer-display:save-config': ask<(payload: Partial<DisplayConfig>) => DisplayAnswer>(),
  'customer-display:list-ports': ask<() => PortList>(),
  'customer-display:status': ask<() => DisplayStatus>(),
  'customer-display:show-amount': ask<(value: number | string) => Unsent>(),
  'customer-display:show-text': ask<(text: string) => Unsent>(),
  'customer-display:clear': ask<() => Unsent>(),
  'customer-display:test': ask<(opts?: { port?: string }) => DisplayAnswer>([{}]),
};
