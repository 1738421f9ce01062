/** A list of customers with search and pages, from the server or, without it, from the local database. */
import type { Customer } from '../../../../records/people.ts';
import { makeElement } from '../../../lib/elements.ts';
import { isDesktop, isTillOffline } from '../../lib/context.ts';
import { findById, setShown } from '../../lib/dom.ts';
import { fieldText, setFieldText } from '../../lib/fields.ts';
import { consumeEvent } from '../../lib/keys.ts';
import { createLatestTracker } from '../../lib/latest-tracker.ts';
import { pagerButtons } from '../../lib/pager.ts';
import { SIGNED_OUT } from '../../lib/reply.ts';
import { type Answer, askServer, type Reply } from '../../lib/server.ts';
import { setOnlineStatus, showToast } from '../pos-core/index.ts';
import { type CustomerPage, filterCustomers, PAGE_SIZE, type Person } from './customers.ts';

const SEARCH_DELAY_MS = 350;
const LIST_TIMEOUT_MS = 5000;

type UnsentRecords = Record<string, unknown>[];

export interface CustomerListOptions<Row> {
  ids: { field: string; clear: string; tiles: string; pages: string; create: string };
  path: string;
  loading: string;
  /** The notice for the cashier when the server has failed and the list comes from the local database. */
  fallback: string;
  empty(query: string): string;
  /** The reason why the server's answer has no list. Undefined when it has one. */
  refusal?(answer: Answer): string | undefined;
  readLocal(): Promise<{ success: boolean; customers: Customer[] }> | undefined;
  fromLocal(rows: Customer[], page: number): CustomerPage<Row>;
  readUnsent(): Promise<UnsentRecords | undefined>;
  withUnsent(rows: Row[], unsent: UnsentRecords): Row[];
  tile(row: Row): HTMLElement;
}

/** The customer whom the cashier has picked among customers with similar names. */
export type PickedCustomer = Pick<Person, 'id' | 'name'>;

export function createCustomerList<Row extends Person>(options: CustomerListOptions<Row>) {
  const { ids } = options;
  const nextLoad = createLatestTracker();
  let query = '';
  let shownPage: CustomerPage<Row> = { customers: [], page: 1, total_pages: 1 };
  let pickedId: number | undefined;
  let searchTimer: ReturnType<typeof setTimeout> | undefined;

  const hasKeyboard = () => _vkTargetInputId === ids.field;

  function openList(picked?: PickedCustomer): Promise<Row[] | null> {
    pickedId = picked?.id;
    query = picked?.name.trim() ?? '';
    setSearchText(query);
    setShown(ids.create, !isTillOffline());
    setShown(ids.pages, false);
    showNote(options.loading);
    return loadPage(1);
  }

  /** Returns the shown rows. Null if the list did not load, or if a newer request has replaced this one. */
  async function loadPage(page = shownPage.page): Promise<Row[] | null> {
    const isLatest = nextLoad();
    if (!isTillOffline()) {
      const { ok, answer, failure, signedOut } = await requestPage(query, page, isLatest.signal);
      if (!isLatest()) return null;
      if (signedOut) return showFailure(SIGNED_OUT);
      if (!failure) return drawAnswer(ok, answer);
      if (!isDesktop()) return showFailure();
      await window.DesktopBridge?.checkConnection?.().catch(() => undefined);
      if (!isLatest()) return null;
      setOnlineStatus(false);
      const rows = await loadLocal(page, isLatest);
      if (rows) showToast(options.fallback, 'warning');
      return rows;
    }
    return loadLocal(page, isLatest);
  }

  async function requestPage(
    text: string,
    page: number,
    signal?: AbortSignal,
  ): Promise<Reply<CustomerPage<Row>>> {
    // Read the unsent records before asking the server. In the other order, a record that is uploaded in
    // between would be missing here and in the answer.
    const unsent = (await options.readUnsent().catch(() => undefined)) ?? [];
    const searchNow = `q=${encodeURIComponent(text)}&page=${page}&page_size=${PAGE_SIZE}`;
    const reply = await askServer<CustomerPage<Row>>(`${options.path}?${searchNow}`, {
      timeoutMs: LIST_TIMEOUT_MS,
      signal,
    });
    const rows = Array.isArray(reply.answer.customers) ? reply.answer.customers : [];
    return { ...reply, answer: { ...reply.answer, customers: options.withUnsent(rows, unsent) } };
  }

  function drawAnswer(ok: boolean, answer: Answer<CustomerPage<Row>>): Row[] | null {
    const refusal = options.refusal?.(answer);
    if (refusal || !ok) return showFailure(refusal || answer.error);
    const { customers = [], page, total_pages } = answer;
    return drawPage({ customers, page: page || 1, total_pages: total_pages || 1 });
  }

  async function loadLocal(page: number, isLatest: () => boolean): Promise<Row[] | null> {
    const local = await options.readLocal()?.catch(() => undefined);
    if (!isLatest()) return null;
    setShown(ids.create, false);
    return local?.success
      ? drawPage(options.fromLocal(filterCustomers(local.customers ?? [], query), page))
      : showFailure();
  }

  function drawPage(next: CustomerPage<Row>): Row[] {
    shownPage = next;
    const tiles = next.customers.map((row) => {
      const tile = options.tile(row);
      tile.classList.toggle('picked', row.id === pickedId);
      return tile;
    });
    if (tiles.length === 0) showNote(options.empty(query));
    else findById(ids.tiles)?.replaceChildren(...tiles);
    findById(ids.tiles)?.scrollTo(0, 0);
    setShown(ids.pages, next.total_pages > 1);
    findById(`${ids.pages}Pages`)?.replaceChildren(...pagerButtons(next.page, next.total_pages, loadPage));
    return next.customers;
  }

  function showNote(text: string, className = 'customers-note'): void {
    findById(ids.tiles)?.replaceChildren(makeElement('p', { className }, text));
  }

  function showFailure(text = 'Ошибка загрузки клиентов'): null {
    showNote(text, 'customers-note error');
    return null;
  }

  function setSearchText(text: string): void {
    clearTimeout(searchTimer);
    setFieldText(ids.field, text);
    setShown(ids.clear, text !== '');
  }

  function search(): void {
    clearTimeout(searchTimer);
    const text = fieldText(ids.field).trim();
    // Otherwise a quick touch would choose a customer of the last search.
    if (text !== query) showNote(options.loading);
    query = text;
    loadPage(1);
  }

  return {
    openList,
    loadPage,
    /**
     * Asks the server for this customer without showing the list. Undefined does not prove that the customer
     * is missing on the server: only the first page of results is read.
     */
    async findOnServer({ id, name }: PickedCustomer): Promise<Row | undefined> {
      return (await requestPage(name, 1)).answer.customers?.find((row) => row.id === id);
    },
    /** Removes the outdated tiles first, so that nobody can touch them while the new ones load. */
    reload(): Promise<Row[] | null> {
      showNote(options.loading);
      return loadPage();
    },
    onInput(value: string): void {
      setShown(ids.clear, value !== '');
      clearTimeout(searchTimer);
      // The on-screen keyboard sends the same text once more when it closes. That needs no new search.
      if (value.trim() !== query) searchTimer = setTimeout(search, SEARCH_DELAY_MS);
    },
    onKeydown(event: KeyboardEvent): void {
      if (event.key !== 'Enter') return;
      consumeEvent(event);
      search();
    },
    clear(): void {
      setSearchText('');
      if (query) search();
    },
    /** Call this when a window closes or covers the list. Otherwise the on-screen keyboard stays open. */
    endSearch(): void {
      if (hasKeyboard()) window.closeVirtualKeyboard?.();
      clearTimeout(searchTimer);
    },
  };
}
