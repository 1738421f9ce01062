import type { Host, ServerAnswer } from '../host.ts';
import { pause } from '../pause.ts';
import { errorText, type SyncResult } from '../records/result.ts';
import { isSuccess } from '../server/answer.ts';
import { askServer } from '../server/ask-server.ts';
import type { ReferenceLists } from './lists/lists.ts';
import { readSyncParams, SYNC_PARAM_DEFAULTS } from './sync-params.ts';

type BundleHost = Pick<Host, 'state' | 'config' | 'http' | 'database'>;

const PATH = '/api/cashier-app/sync-bundle';
// The request runs inside the periodic run's save batch, and the single pulls still have to follow a failure.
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

/** What was true when the request went out; the answer is a picture of that moment. */
interface RequestMoment {
  epoch: number;
  moneyEpoch: number;
  bonusEpoch: number;
  shift: string;
  registerId: number | null;
  known: Partial<Record<RefName, string>>;
}

/**
 * One request for all reference lists. The till names the mark with which it stored each list, and the server
 * sends only what changed. Marks save traffic and prove nothing: whenever local and server data may have
 * parted, none are sent and every list comes whole.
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

  /** The server took a money record: its picture of debts, bonuses and the shift is no longer the till's. */
  function refMarksDropMoney(): void {
    refMoneyEpoch++;
    bonusEpoch++;
    for (const name of REF_MONEY) refMarks.delete(name);
  }

  /** Only the balance of a loyalty member has changed. The list of customers with their debts is still valid. */
  function dropBonusMark(): void {
    bonusEpoch++;
    refMarks.delete('loyalty');
  }

  /** Changes with every change of the till's own shift record. A failed read matches nothing. */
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

  /** Null: the single pulls have to run. Else the lists are dealt with, and the catalogue's mark may be there. */
  async function syncRefsBundle(): Promise<{ productsMark: string | null } | null> {
    if (!syncParams.bundle || !host.config.load().server_url) return null;
    // First of all: this read opens a database that was closed or has crashed, which makes a new generation.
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
    // Since the request the cashier may have worked without the server: the answer is older than the till.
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

  /** Stores one list and remembers its mark, if the answer still matches what the till knows by now. */
  async function storeList(name: RefName, entry: RefBundleEntry, moment: RequestMoment): Promise<boolean> {
    const data = asRecord(entry.data);
    // The till's own debts and bonuses are newer than those of this list. The next list has them.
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

  /** Marks set after a reset belong to a newer run. */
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
