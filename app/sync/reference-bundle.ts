import type { Host, ServerAnswer } from '../host.ts';
import { pause } from '../pause.ts';
import { errorText, type SyncResult } from '../records/result.ts';
import { isSuccess } from '../server/answer.ts';
import { askServer } from '../server/ask-server.ts';
import type { ReferenceLists } from './lists/lists.ts';
import { readSyncParams, SYNC_PARAM_DEFAULTS } from './sync-params.ts';

type BundleHost = Pick<Host, 'state' | 'config' | 'http' | 'database'>;

const PATH = '/api/cashier-app/sync-bundle';
// Short, because the periodic sync waits for this request with an open save batch. If the request fails, the
// sync must still download the lists one by one.
const TIMEOUT_MS = 15_000;
const PAUSE_BETWEEN_LISTS_MS = 50;

const REF_ORDER = ['cashiers', 'quick', 'articles', 'customers', 'loyalty', 'shift_sales'] as const;
type RefName = (typeof REF_ORDER)[number];
/** Lists that change on the server when this till uploads money records. */
const REF_MONEY: readonly RefName[] = ['customers', 'loyalty', 'shift_sales'];

interface RefBundleEntry {
  mark?: unknown;
  same?: boolean;
  data?: unknown;
  error?: unknown;
}

/** The till's state when the request was sent. The answer shows the server's data of this moment. */
interface RequestMoment {
  epoch: number;
  moneyEpoch: number;
  bonusEpoch: number;
  shift: string;
  registerId: number | null;
  known: Partial<Record<RefName, string>>;
}

/**
 * Downloads all reference lists with one request. Each list comes with a mark, which changes when the list
 * changes. The till sends the marks of its stored lists, and the server sends only the lists that have
 * changed. If the till's data may differ from the server's data, the till sends no marks. Then all lists come
 * completely.
 */
export function createReferenceBundle(host: BundleHost, lists: ReferenceLists) {
  const refMarks = new Map<RefName, string>();
  let syncParams = SYNC_PARAM_DEFAULTS;
  let refFullAtMono = Number.NEGATIVE_INFINITY;
  let refCtxKey: string | null = null;
  let refShiftFp: string | null = null;
  let refEpoch = 0;
  let refMoneyEpoch = 0;
  let bonusEpoch = 0;

  const applyRef: Record<RefName, (data: ServerAnswer, registerId: number | null) => Promise<SyncResult>> = {
    cashiers: lists.applyCashiersData,
    quick: lists.applyQuickProductsData,
    articles: lists.applyArticlesData,
    customers: lists.applyCustomersData,
    loyalty: lists.applyLoyaltyData,
    shift_sales: lists.applyShiftSalesData,
  };
  const pullRef: Record<RefName, () => Promise<SyncResult>> = {
    cashiers: lists.syncCashiersFromServer,
    quick: lists.syncQuickProductsFromServer,
    articles: lists.syncArticlesFromServer,
    customers: lists.syncCustomersFromServer,
    loyalty: lists.syncLoyaltyMembersFromServer,
    shift_sales: lists.syncShiftSalesFromServer,
  };

  function applySyncParams(raw: unknown): void {
    const next = readSyncParams(raw);
    const changed = next.bundle !== syncParams.bundle || next.full_every_ms !== syncParams.full_every_ms;
    syncParams = next;
    if (!changed) return;
    console.log('[sync] общий запрос справочников:', JSON.stringify(next));
    if (!next.bundle) refMarksReset('сервер выключил общий запрос');
  }

  function refMarksReset(reason: string): void {
    if (refMarks.size > 0) console.log('[sync] отметки справочников сброшены:', reason);
    refEpoch++;
    refMarks.clear();
    refFullAtMono = Number.NEGATIVE_INFINITY;
    refShiftFp = null;
  }

  /**
   * Call this function when the server has booked a money record. The debts, the bonuses and the shift on the
   * server have then changed, so these lists must be downloaded again.
   */
  function refMarksDropMoney(): void {
    refMoneyEpoch++;
    bonusEpoch++;
    for (const name of REF_MONEY) refMarks.delete(name);
  }

  /** A member's balance has changed, but no debt. The list of customers with their debts stays valid. */
  function dropBonusMark(): void {
    bonusEpoch++;
    refMarks.delete('loyalty');
  }

  /**
   * Returns a text that changes whenever the local shift changes. If the shift can't be read, the text is
   * different from all others.
   */
  async function refLocalShiftFp(): Promise<string> {
    try {
      const shift = await host.database.getLocalShift();
      if (!shift) return 'none';
      return [shift.uid, shift.status, shift.server_shift_id, shift.owner_cashier_id].join('|');
    } catch {
      return `err:${Date.now()}`;
    }
  }

  async function refHasUnsyncedLocal(): Promise<boolean> {
    const { database } = host;
    try {
      return (
        (await database.getUnsyncedCount()) > 0 ||
        (await database.getUnsyncedRefunds()).length > 0 ||
        (await database.getUnsyncedDebtPaymentsCount()) > 0
      );
    } catch {
      return true;
    }
  }

  /**
   * Returns null if the lists must be downloaded one by one. Otherwise the lists are done, and `productsMark`
   * is the server's mark of the catalogue, if the answer had one.
   */
  async function syncRefsBundle(): Promise<{ productsMark: string | null } | null> {
    if (!syncParams.bundle || !host.config.load().server_url) return null;
    // Read the shift first. If the database was closed or has crashed, this opens it again, which changes the
    // generation that is read below.
    const shift = await refLocalShiftFp();

    const config = host.config.load();
    const cashierId = host.config.getSelectedCashier()?.id ?? null;
    const registerId = config.cash_register_id;
    const generation = host.database.getDbGeneration();
    const store = host.state.currentStoreId || config.store_id;
    const context = [config.server_url, config.shop_code, store, registerId, cashierId, generation].join('|');
    if (context !== refCtxKey) {
      refMarksReset('сменился кассир, касса, магазин или база перечитана с диска');
      refCtxKey = context;
    }

    const epoch = refEpoch;
    const epochs = { epoch, moneyEpoch: refMoneyEpoch, bonusEpoch };
    const startedAt = performance.now();
    const sendsMarks = startedAt - refFullAtMono < syncParams.full_every_ms && !(await refHasUnsyncedLocal());
    const known: RequestMoment['known'] = sendsMarks ? Object.fromEntries(refMarks) : {};
    if (shift !== refShiftFp) delete known.shift_sales;

    const refs = await requestBundle({ known, cashier_id: cashierId, register_id: registerId });
    if (!refs) return null;
    // The till may have been offline since the request. Its data are then newer than the answer, so nothing
    // is stored.
    const outdated =
      epoch !== refEpoch || !host.state.isOnline || generation !== host.database.getDbGeneration();
    if (outdated) return { productsMark: null };

    await storeLists(refs, { ...epochs, shift, registerId, known });
    if (!sendsMarks && epoch === refEpoch) refFullAtMono = startedAt;
    const { mark } = asRecord(refs.products) ?? {};
    return { productsMark: typeof mark === 'string' && mark ? mark : null };
  }

  async function requestBundle(body: object): Promise<Record<string, unknown> | null> {
    try {
      const answer = await askServer(host, PATH, { body, timeout: TIMEOUT_MS });
      const refs = isSuccess(answer) ? asRecord(answer.refs) : null;
      if (!refs) console.log('[sync] общий запрос справочников не поддержан, берём списки по одному');
      return refs;
    } catch (error) {
      console.error('[sync] общий запрос справочников не прошёл:', errorText(error));
      return null;
    }
  }

  async function storeLists(refs: Record<string, unknown>, moment: RequestMoment): Promise<void> {
    const done = { stored: 0, same: 0 };
    for (const name of REF_ORDER) {
      const entry: RefBundleEntry | null = asRecord(refs[name]);
      if (!entry || entry.error) {
        forgetMark(name, moment);
        await pullRef[name]();
        continue;
      }
      if (entry.same === true && typeof entry.mark === 'string' && entry.mark === moment.known[name]) {
        done.same++;
        continue;
      }
      if (await storeList(name, entry, moment)) done.stored++;
      await pause(PAUSE_BETWEEN_LISTS_MS);
    }
    console.log('[sync] справочники: записано', done.stored, 'без изменений', done.same);
  }

  /**
   * Stores one list and remembers its mark. If the till's data have changed since the request, nothing is
   * stored.
   */
  async function storeList(name: RefName, entry: RefBundleEntry, moment: RequestMoment): Promise<boolean> {
    const data = asRecord(entry.data);
    // If the till's own debts or bonuses have changed since the request, this list is outdated. The next list
    // will include the changes.
    if (!data || (name !== 'shift_sales' && hasMoneyChanged(name, moment))) {
      forgetMark(name, moment);
      return false;
    }
    if (name === 'shift_sales' && (await refLocalShiftFp()) !== moment.shift) {
      console.log(
        '[sync] смена изменилась, пока шёл общий запрос, — снимок смены пропущен до следующего захода',
      );
      forgetMark(name, moment);
      return false;
    }
    let done = false;
    try {
      const result = await applyRef[name](data, moment.registerId);
      done = result.success !== false && !result.alignFailed;
    } catch (error) {
      console.error('[sync] справочник не записан:', name, errorText(error));
    }
    const shift = name === 'shift_sales' ? await refLocalShiftFp() : null;
    if (moment.epoch !== refEpoch) return done;

    if (done && !hasMoneyChanged(name, moment) && typeof entry.mark === 'string' && entry.mark) {
      refMarks.set(name, entry.mark);
      if (shift !== null) refShiftFp = shift;
    } else {
      refMarks.delete(name);
    }
    return done;
  }

  function hasMoneyChanged(name: RefName, moment: RequestMoment): boolean {
    if (name === 'loyalty') return moment.bonusEpoch !== bonusEpoch;
    return REF_MONEY.includes(name) && moment.moneyEpoch !== refMoneyEpoch;
  }

  /** Marks that were set after a reset belong to a newer request, so they stay. */
  function forgetMark(name: RefName, moment: RequestMoment): void {
    if (moment.epoch === refEpoch) refMarks.delete(name);
  }

  return {
    applySyncParams,
    refMarksReset,
    refMarksDropMoney,
    dropBonusMark,
    moneyEpoch: () => refMoneyEpoch,
    bonusEpoch: () => bonusEpoch,
    syncRefsBundle,
  };
}

function asRecord(value: unknown): Record<string, unknown> | null {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
    ? (value as Record<string, unknown>)
    : null;
}
