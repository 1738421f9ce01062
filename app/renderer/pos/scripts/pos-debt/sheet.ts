/** A sheet of customers with its search and its pages: from the server, and from this computer without it. */
import type { Customer } from '../../../../records/people.ts';
import { make } from '../../../lib/elements.ts';
import { isCutOff, isDesktop } from '../../lib/context.ts';
import { find, setShown } from '../../lib/dom.ts';
import { fieldText, setFieldText } from '../../lib/fields.ts';
import { take } from '../../lib/keys.ts';
import { latestOnly } from '../../lib/latest.ts';
import { pageKeys } from '../../lib/pager.ts';
import { type Answer, askServer, type Reply } from '../../lib/server.ts';
import { setOnlineStatus, showToast } from '../pos-core/index.ts';
import { matching, PAGE_SIZE, type Page, type Person } from './customers.ts';

const SEARCH_DELAY_MS = 350;
const LIST_TIMEOUT_MS = 5000;
const SIGNED_OUT = 'Сессия кассира истекла — перезайдите: Доп. функции, Выход';

type Unsent = Record<string, unknown>[];

export interface SheetKind<Row> {
  ids: { field: string; clear: string; tiles: string; pages: string; create: string };
  path: string;
  loading: string;
  /** Said when the till's own list stands in for the server's. */
  fallback: string;
  empty(query: string): string;
  /** Why the server's answer is no list; nothing when it is one. */
  refusal?(answer: Answer): string | undefined;
  readLocal(): Promise<{ success: boolean; customers: Customer[] }> | undefined;
  fromLocal(rows: Customer[], page: number): Page<Row>;
  readUnsent(): Promise<Unsent | undefined>;
  withUnsent(rows: Row[], unsent: Unsent): Row[];
  tile(row: Row): HTMLElement;
}

/** Whom the cashier has picked among namesakes. */
export type Picked = Pick<Person, 'id' | 'name'>;

export function createSheet<Row extends Person>(kind: SheetKind<Row>) {
  const { ids } = kind;
  const ask = latestOnly();
  let query = '';
  let shown: Page<Row> = { customers: [], page: 1, total_pages: 1 };
  let pickedId: number | undefined;
  let delay: ReturnType<typeof setTimeout> | undefined;

  const hasKeyboard = () => _vkTargetInputId === ids.field;

  function start(picked?: Picked): Promise<Row[] | null> {
    pickedId = picked?.id;
    query = picked?.name.trim() ?? '';
    setField(query);
    setShown(ids.create, !isCutOff());
    setShown(ids.pages, false);
    say(kind.loading);
    return load(1);
  }

  /** Answers the rows that it drew; null when it drew none, or a later question has overtaken it. */
  async function load(page = shown.page): Promise<Row[] | null> {
    const isLatest = ask();
    if (!isCutOff()) {
      const { ok, answer, failure, signedOut } = await askPage(query, page);
      if (!isLatest()) return null;
      if (signedOut) return fail(SIGNED_OUT);
      if (!failure) return drawAnswer(ok, answer);
      if (!isDesktop()) return fail();
      await window.DesktopBridge?.checkConnection?.().catch(() => undefined);
      if (!isLatest()) return null;
      setOnlineStatus(false);
      const rows = await loadLocal(page, isLatest);
      if (rows) showToast(kind.fallback, 'warning');
      return rows;
    }
    return loadLocal(page, isLatest);
  }

  async function askPage(text: string, page: number): Promise<Reply<Page<Row>>> {
    // Before the server is asked: a record that goes up meanwhile must not be missing from both.
    const unsent = (await kind.readUnsent().catch(() => undefined)) ?? [];
    const search = `q=${encodeURIComponent(text)}&page=${page}&page_size=${PAGE_SIZE}`;
    const reply = await askServer<Page<Row>>(`${kind.path}?${search}`, { timeoutMs: LIST_TIMEOUT_MS });
    const rows = Array.isArray(reply.answer.customers) ? reply.answer.customers : [];
    return { ...reply, answer: { ...reply.answer, customers: kind.withUnsent(rows, unsent) } };
  }

  function drawAnswer(ok: boolean, answer: Answer<Page<Row>>): Row[] | null {
    const refusal = kind.refusal?.(answer);
    if (refusal || !ok) return fail(refusal || answer.error);
    const { customers = [], page, total_pages } = answer;
    return draw({ customers, page: page || 1, total_pages: total_pages || 1 });
  }

  async function loadLocal(page: number, isLatest: () => boolean): Promise<Row[] | null> {
    const local = await kind.readLocal()?.catch(() => undefined);
    if (!isLatest()) return null;
    setShown(ids.create, false);
    return local?.success ? draw(kind.fromLocal(matching(local.customers ?? [], query), page)) : fail();
  }

  function draw(next: Page<Row>): Row[] {
    shown = next;
    const tiles = next.customers.map((row) => {
      const tile = kind.tile(row);
      tile.classList.toggle('picked', row.id === pickedId);
      return tile;
    });
    if (tiles.length === 0) say(kind.empty(query));
    else find(ids.tiles)?.replaceChildren(...tiles);
    find(ids.tiles)?.scrollTo(0, 0);
    setShown(ids.pages, next.total_pages > 1);
    find(`${ids.pages}Pages`)?.replaceChildren(...pageKeys(next.page, next.total_pages, load));
    return next.customers;
  }

  function say(text: string, className = 'customers-note'): void {
    find(ids.tiles)?.replaceChildren(make('p', { className }, text));
  }

  function fail(text = 'Ошибка загрузки клиентов'): null {
    say(text, 'customers-note error');
    return null;
  }

  function setField(text: string): void {
    clearTimeout(delay);
    setFieldText(ids.field, text);
    setShown(ids.clear, text !== '');
  }

  function search(): void {
    clearTimeout(delay);
    query = fieldText(ids.field).trim();
    load(1);
  }

  return {
    start,
    load,
    /** The server's row of this customer, undrawn. That there is none proves nothing: he may stand on a later page. */
    async find({ id, name }: Picked): Promise<Row | undefined> {
      return (await askPage(name, 1)).answer.customers?.find((row) => row.id === id);
    },
    /** Tiles that are known to be out of date must not be touched while the new ones come. */
    reload(): Promise<Row[] | null> {
      say(kind.loading);
      return load();
    },
    onInput(value: string): void {
      setShown(ids.clear, value !== '');
      clearTimeout(delay);
      // The on-screen keyboard reports its text once more when it closes.
      if (value.trim() !== query) delay = setTimeout(search, SEARCH_DELAY_MS);
    },
    onKeydown(event: KeyboardEvent): void {
      if (event.key !== 'Enter') return;
      take(event);
      search();
    },
    clear(): void {
      setField('');
      if (query) search();
    },
    /** For a window that closes or covers the sheet: the keyboard would lie over the next one. */
    leave(): void {
      if (hasKeyboard()) window.closeVirtualKeyboard?.();
      clearTimeout(delay);
    },
  };
}
