/** One page of the list from each of its sources. Nothing here touches the page: only the newest load may. */
import type { RefundRecord } from '../../../../records/sale.ts';
import { readLocalRefunds, refundOf, withoutMark } from '../../lib/refunded.ts';
import { type Answer, askServer } from '../../lib/server.ts';
import { _fetchLocalSalesHistory, _normalizeOfflineHistoryRow, namesOf, readUnsentSales } from './local.ts';
import type { HistoryRow, LocalSaleRow } from './records.ts';
import { _historyFormatDateRu, _historyTodayStr } from './texts.ts';

const historyPageSize = 20;
/** A shift of many hundred receipts takes the server more than the usual second. */
const TIMEOUT_MS = 15_000;

export interface Wanted {
  page: number;
  /** Null: the current shift. */
  day: string | null;
  query: string;
}

export interface View {
  rows: HistoryRow[];
  /** What stands there without rows. */
  empty: string;
  /** What the local rows point into. */
  local?: LocalSaleRow[];
  /** Without it the rows are this computer's newest, in one list. */
  paging?: { page: number; pages: number; count: number; amount: number };
}

interface ServerList {
  sales: HistoryRow[];
  page: number;
  total_pages: number;
  total_count: number | null;
  total: number;
  total_amount: number;
}

/** Throws when the host does. */
export async function localView({ query }: Wanted): Promise<View> {
  const [{ sales }, refunds] = await Promise.all([_fetchLocalSalesHistory(query), readLocalRefunds()]);
  const local = withRefundMarks(sales, refunds);
  const empty = query ? 'Нет чеков с этим товаром в локальной истории' : 'Нет оффлайн-продаж';
  return { rows: local.map(_normalizeOfflineHistoryRow), local, empty };
}

/** Unsent sales take the first places of the whole list, and the server's rows follow. Throws at any failure. */
export async function mergedView({ page, query }: Wanted): Promise<View> {
  const [unsent, refunds] = await Promise.all([readUnsentSales(query), readLocalRefunds()]);
  const local = withRefundMarks(unsent, refunds);
  const start = (page - 1) * historyPageSize;
  const own = local
    .slice(start, start + historyPageSize)
    .map((row, at) => _normalizeOfflineHistoryRow(row, start + at));
  const need = historyPageSize - own.length;
  // A page of local rows alone still needs the server's totals.
  const slice = `offset=${Math.max(0, start - local.length)}&page_size=${Math.max(1, need)}`;
  const answer = await askForList(slice, null, query);
  const theirs = serverRows(answer, refunds).slice(0, need);
  // It has reached the server, and is only not marked here yet.
  const idOf = (row: HistoryRow) => withoutMark(row.operation_id ?? '');
  const isListed = (own: HistoryRow) => idOf(own) && theirs.some((row) => idOf(row) === idOf(own));
  const count = Number(answer.total_count ?? answer.total ?? 0) + local.length;
  return {
    rows: [...own.filter((row) => !isListed(row)), ...theirs].sort((a, b) => b._ts! - a._ts!),
    local,
    empty:
      answer.error ||
      (query
        ? 'Нет чеков с этим товаром или номером за сегодня.\nПопробуйте выбрать другую дату.'
        : 'Нет продаж за смену'),
    paging: {
      page,
      pages: Math.max(1, Math.ceil(count / historyPageSize)),
      count,
      amount: answer.total_amount ?? 0,
    },
  };
}

/** Throws when no answer comes. */
export async function serverView({ page, day, query }: Wanted): Promise<View> {
  const [answer, refunds] = await Promise.all([
    askForList(`page=${page}&page_size=${historyPageSize}`, day, query),
    readLocalRefunds(),
  ]);
  const rows = serverRows(answer, refunds);
  const label = day && _historyFormatDateRu(day);
  return {
    rows,
    empty:
      answer.error ||
      (query
        ? `Чеки не найдены (товар или № чека) за ${label ?? 'сегодня'}.\nПопробуйте выбрать другую дату.`
        : `Нет продаж за ${label ?? 'смену'}`),
    paging: {
      page: answer.page || page,
      pages: answer.total_pages || 1,
      count: answer.total_count || rows.length,
      amount: answer.total_amount ?? 0,
    },
  };
}

async function askForList(slice: string, chosen: string | null, query: string): Promise<Answer<ServerList>> {
  // What comes back was often bought in an earlier shift of the same day.
  const day = chosen ?? (query ? _historyTodayStr() : null);
  const parts = [slice, `_t=${Date.now()}`, day && `date=${day}`, query && `q=${encodeURIComponent(query)}`];
  const path = `/api/pos/history?${parts.filter(Boolean).join('&')}`;
  const { answer, failure } = await askServer<ServerList>(path, { timeoutMs: TIMEOUT_MS });
  if (failure) throw failure;
  return answer;
}

function serverRows({ sales }: Answer<ServerList>, refunds: RefundRecord[]): HistoryRow[] {
  return (Array.isArray(sales) ? sales : []).map((row) => {
    const names = { serverId: row.id, operationId: row.operation_id, number: row.receipt_number };
    const has_refund = row.has_refund || (row.type !== 'debt_payment' && Boolean(refundOf(refunds, names)));
    return { ...row, has_refund, _offline: false, _ts: row.created_at_ts ?? 0 };
  });
}

function withRefundMarks(sales: LocalSaleRow[], refunds: RefundRecord[]): LocalSaleRow[] {
  return sales.map((sale) => ({ ...sale, _hasLocalRefund: Boolean(refundOf(refunds, namesOf(sale))) }));
}
