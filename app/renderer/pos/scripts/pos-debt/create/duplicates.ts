/**
 * Shows customers with a similar name: beside the keyboard while the cashier types the name, and in a warning
 * when the server refuses it.
 */
import { makeElement } from '../../../../lib/elements.ts';
import { formatTenge } from '../../../lib/amounts.ts';
import { isTillOffline } from '../../../lib/context.ts';
import { findById, setShown, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { createLatestTracker } from '../../../lib/latest-tracker.ts';
import { askServer, NO_TIMEOUT, type RequestOptions } from '../../../lib/server.ts';
import { makeButton } from '../../../lib/small-elements.ts';
import { setWindowOpen } from '../../../lib/windows.ts';
import { defineWindow } from '../../pos-keys/index.ts';

const HINT_DELAY_MS = 350;
const MIN_NAME_LENGTH = 3;

/**
 * `exact` is set by `listSimilarCustomers` on the customer whose name matches fully, and it
 * decides how the button is drawn.
 */
interface SimilarCustomer {
  id: number;
  name: string;
  total_debt?: number;
  exact?: boolean;
}

export interface Duplicates {
  match_type: string;
  existing: SimilarCustomer | null;
  similar: SimilarCustomer[];
}

/**
 * Each call makes the earlier check outdated, so only the newest request may draw the hint.
 */
const nextHint = createLatestTracker();
let _ccDupCheckTimer: ReturnType<typeof setTimeout> | undefined;

defineWindow('customerDupWarnModal', { close: closeCustomerDupWarn, scan: 'ignored', serial: 'ignored' });

/**
 * Runs on each change of the name and waits for a pause in typing before it asks the server. An
 * empty name clears the hint, which is how the closing window uses it.
 */
export function scheduleDuplicateHint(name: string): void {
  clearTimeout(_ccDupCheckTimer);
  // Taken before the length check, so that a short name also outdates a running request. If "Али"
  // has been sent and a letter is erased, "Ал" empties the list at once and the late answer for
  // "Али" is not drawn.
  const isLatest = nextHint();
  if (name.length < MIN_NAME_LENGTH || isTillOffline()) {
    drawDuplicateHint([]);
    return;
  }
  _ccDupCheckTimer = setTimeout(async () => {
    const { ok, answer } = await requestSimilarCustomers(name, {
      timeoutMs: NO_TIMEOUT,
      signal: isLatest.signal,
    });
    // A failed request empties the list, so customers found for an earlier name don't stay beside
    // the new one.
    if (isLatest()) drawDuplicateHint(ok ? listSimilarCustomers(answer.exact, answer.similar) : []);
  }, HINT_DELAY_MS);
}

function requestSimilarCustomers(name: string, options?: RequestOptions) {
  return askServer<{ exact: SimilarCustomer | null; similar: SimilarCustomer[] }>(
    `/api/customers/check-duplicate?name=${encodeURIComponent(name)}`,
    options,
  );
}

/** Null when the server gives no usable answer. */
export async function isExistingCustomer(name: string): Promise<boolean | null> {
  const { ok, answer } = await requestSimilarCustomers(name);
  // A failure must not look like false, which would mean that the server has no customer with this
  // name.
  return ok ? Boolean(answer.exact) : null;
}

/**
 * Puts the exact match first and marks it on a copy. Exact customer 7 and similar customer 9 give
 * 7 with `exact: true`, then 9. A missing match or a `similar` that is no array adds nothing.
 */
function listSimilarCustomers(
  exact?: SimilarCustomer | null,
  similar?: SimilarCustomer[],
): SimilarCustomer[] {
  return [...(exact ? [{ ...exact, exact: true }] : []), ...(Array.isArray(similar) ? similar : [])];
}

function drawDuplicateHint(found: SimilarCustomer[]): void {
  const checkIcon = () => makeElement('span', { className: 'icon icon-small icon-check', ariaLabel: '✓' });
  // Replaces the whole list, so an empty `found` removes the old buttons as well as hiding the
  // block.
  findById('ccDupHintList')?.replaceChildren(
    ...found.map((customer) =>
      customerButton(
        customer,
        makeElement('b', {}, customer.name, ...(customer.exact ? [' ', checkIcon()] : [])),
        makeElement('span', {}, `долг ${formatTenge(customer.total_debt)}`),
      ),
    ),
  );
  setShown('ccDupHint', found.length > 0);
}

function customerButton({ id, name, exact }: SimilarCustomer, ...content: HTMLElement[]): HTMLElement {
  const className = exact ? 'namesake exact' : 'namesake';
  // Goes through `window` because the module with `pickExistingCustomer` already imports this one,
  // and a direct import would make a circle.
  const onclick = () => window.pickExistingCustomer?.(id, name);
  return makeButton(className, onclick, ...content);
}

/**
 * Takes fields of the server's refusal, each of which may be missing. Without `match_type` the
 * title only says that the customer may exist.
 */
export function openCustomerDupWarn({ match_type, existing, similar }: Partial<Duplicates>): void {
  setText('ccDupTitle', match_type === 'exact' ? 'Такой клиент уже есть' : 'Возможно, клиент уже есть');
  findById('ccDupList')?.replaceChildren(
    ...listSimilarCustomers(existing, similar).map((customer) =>
      customerButton(
        customer,
        makeElement('b', {}, customer.name),
        ...(customer.exact ? [makeElement('span', { className: 'chip' }, 'точное совпадение')] : []),
        makeElement('span', { className: 'push-right' }, `Долг: ${formatTenge(customer.total_debt)}`),
      ),
    ),
  );
  dropFocus();
  setWindowOpen('customerDupWarnModal');
}

/**
 * Closes only the warning. The window with the typed name stays open beneath it, so the cashier
 * can change the name or create the customer anyway.
 */
export function closeCustomerDupWarn(): void {
  dropFocus();
  setWindowOpen('customerDupWarnModal', false);
}
