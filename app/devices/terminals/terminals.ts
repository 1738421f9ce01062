import type { Host } from '../../host.ts';
import { kaspiRequest } from './kaspi.ts';
import { terminalRawRequest } from './terminal-raw.ts';

/** The host only carries requests to the card terminals and keeps nothing: the page leads each payment. */
export function addTerminals({ addHandlers }: Pick<Host, 'addHandlers'>): void {
  addHandlers({ 'terminal-request': kaspiRequest, 'terminal-raw-request': terminalRawRequest });
}
