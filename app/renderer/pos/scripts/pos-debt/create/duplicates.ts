/** Customers with a like name: beside the keys while it is typed, and in a warning when the server refuses it. */
import { make } from '../../../../lib/elements.ts';
import { tenge } from '../../../lib/amounts.ts';
import { isCutOff } from '../../../lib/context.ts';
import { find, setShown, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { latestOnly } from '../../../lib/latest.ts';
import { key } from '../../../lib/parts.ts';
import { askServer, NO_TIMEOUT } from '../../../lib/server.ts';
import { showWindow } from '../../../lib/windows.ts';
import { defineWindow } from '../../pos-keys/index.ts';

const HINT_DELAY_MS = 350;
const SHORTEST_NAME = 3;

interface Candidate {
  id: number;
  name: string;
  total_debt?: number;
  exact?: boolean;
}

export interface Duplicates {
  match_type: string;
  existing: Candidate | null;
  similar: Candidate[];
}

const askHint = latestOnly();
let _ccDupCheckTimer: ReturnType<typeof setTimeout> | undefined;

defineWindow('customerDupWarnModal', { close: closeCustomerDupWarn, scan: 'ignored', serial: 'ignored' });

export function scheduleHint(name: string): void {
  clearTimeout(_ccDupCheckTimer);
  const isLatest = askHint();
  if (name.length < SHORTEST_NAME || isCutOff()) {
    drawHint([]);
    return;
  }
  _ccDupCheckTimer = setTimeout(async () => {
    const { ok, answer } = await askForNamesakes(name, NO_TIMEOUT);
    if (isLatest()) drawHint(ok ? candidates(answer.exact, answer.similar) : []);
  }, HINT_DELAY_MS);
}

function askForNamesakes(name: string, timeoutMs?: number) {
  return askServer<{ exact: Candidate | null; similar: Candidate[] }>(
    `/api/customers/check-duplicate?name=${encodeURIComponent(name)}`,
    { timeoutMs },
  );
}

/** Null while the server can't tell. */
export async function isKnown(name: string): Promise<boolean | null> {
  const { ok, answer } = await askForNamesakes(name);
  return ok ? Boolean(answer.exact) : null;
}

function candidates(exact?: Candidate | null, similar?: Candidate[]): Candidate[] {
  return [...(exact ? [{ ...exact, exact: true }] : []), ...(Array.isArray(similar) ? similar : [])];
}

function drawHint(found: Candidate[]): void {
  const tick = () => make('span', { className: 'icon icon-small icon-check', ariaLabel: '✓' });
  find('ccDupHintList')?.replaceChildren(
    ...found.map((one) =>
      button(
        one,
        make('b', {}, one.name, ...(one.exact ? [' ', tick()] : [])),
        make('span', {}, `долг ${tenge(one.total_debt)}`),
      ),
    ),
  );
  setShown('ccDupHint', found.length > 0);
}

function button({ id, name, exact }: Candidate, ...content: HTMLElement[]): HTMLElement {
  const className = exact ? 'namesake exact' : 'namesake';
  const onclick = () => window.pickExistingCustomer?.(id, name);
  return key(className, onclick, ...content);
}

export function openCustomerDupWarn({ match_type, existing, similar }: Partial<Duplicates>): void {
  setText('ccDupTitle', match_type === 'exact' ? 'Такой клиент уже есть' : 'Возможно, клиент уже есть');
  find('ccDupList')?.replaceChildren(
    ...candidates(existing, similar).map((one) =>
      button(
        one,
        make('b', {}, one.name),
        ...(one.exact ? [make('span', { className: 'chip' }, 'точное совпадение')] : []),
        make('span', { className: 'push-right' }, `Долг: ${tenge(one.total_debt)}`),
      ),
    ),
  );
  dropFocus();
  showWindow('customerDupWarnModal');
}

export function closeCustomerDupWarn(): void {
  dropFocus();
  showWindow('customerDupWarnModal', false);
}
