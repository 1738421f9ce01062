import type { Host } from '../../host.ts';
import { kaspiRequest } from './kaspi.ts';
import { terminalRawRequest } from './terminal-raw.ts';

/** Passes the pages' requests on to the card terminals and stores nothing. The page controls each payment. */
export function addTerminals({ handle }: Pick<Host, 'handle'>): void {
  handle({ 'terminal-request': kaspiRequest, 'terminal-raw-request': terminalRawRequest });
}
