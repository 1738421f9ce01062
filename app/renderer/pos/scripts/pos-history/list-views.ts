/**
 * Loads one page of the list: from the server, from the local database, or from both. It draws nothing,
 * because only the latest load may change the screen.
 */
import type { RefundRecord } from '../../../../records/sale.ts';
import { findRefundIn, readLocalRefunds, withoutFiscalSuffix } from '../../lib/local-refunds.ts';
import { type Answer, askServer } from '../../lib/server.ts';
import {
  _fetchLocalSalesHistory,
  _normalizeOfflineHistoryRow,
  readUnsentSales,
  saleIdsOf,
} from './local-sales.ts';
import type { HistoryRow, LocalSaleRow } from './records.ts';
import { _historyFormatDateRu, _historyTodayStr } from './texts.ts';

const historyPageSize = 20;
/** For a shift with many hundred receipts, the server needs more than the usual time limit of one second. */
const LIST_TIMEOUT_MS = 15_000;

export interface ListRequest {
  page: number;
  /** Null for the current shift. */
  day: string | null;
  query: string;
  signal: AbortSignal;
}

export interface ListView {
  rows: HistoryRow[];
  /** The text for an empty list. */
  emptyText: string;
  /** The sales to which the local rows refer with `_cacheIndex`. */
  localSales?: LocalSaleRow[];
  /** Missing for the list from the local database, which has no pages. */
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

/** Throws if the request to the host fails. */
export async function loadLocalView({ query }: ListRequest): Promise<ListView> {
  const [{ sales }, refunds] = await Promise.all([_fetchLocalSalesHistory(query), readLocalRefunds()]);
  const localSales = withRefundMarks(sales, refunds);
  const emptyText = query ? 'Нет чеков с этим товаром в локальной истории' : 'Нет оффлайн-продаж';
  return { rows: localSales.map(_normalizeOfflineHistoryRow), localSales, emptyText };
}

/** The whole list begins with the unsent sales, and the server's sales follow. Throws after any failure. */
export async function loadMergedView({ page, query, signal }: ListRequest): Promise<ListView> {
  const [unsent, refunds] = await Promise.all([readUnsentSales(query), readLocalRefunds()]);
  const localSales = withRefundMarks(unsent, refunds);
  const start = (page - 1) * historyPageSize;
  const localRows = localSales
    .slice(start, start + historyPageSize)
    .map((row, at) => _normalizeOfflineHistoryRow(row, start + at));
  const serverRowCount = historyPageSize - localRows.length;
  // At least one row is requested, because even a page with only local sales needs the server's totals.
  const sliceParameters = `offset=${Math.max(0, start - localSales.length)}&page_size=${Math.max(1, serverRowCount)}`;
  const answer = await requestServerList(sliceParameters, null, query, signal);
  const serverRows = toServerRows(answer, refunds).slice(0, serverRowCount);
  // The server may already have an "unsent" sale that the till has not marked as sent
  // yet. It is shown only once.
  const operationIdOf = (row: HistoryRow) => withoutFiscalSuffix(row.operation_id ?? '');
  const isOnServerList = (localRow: HistoryRow) =>
    operationIdOf(localRow) && serverRows.some((row) => operationIdOf(row) === operationIdOf(localRow));
  const count = Number(answer.total_count ?? answer.total ?? 0) + localSales.length;
  return {
    rows: [...localRows.filter((row) => !isOnServerList(row)), ...serverRows].sort((a, b) => b._ts! - a._ts!),
    localSales,
    emptyText:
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

/** Throws if the server can't be reached or its answer can't be read. */
export async function loadServerView({ page, day, query, signal }: ListRequest): Promise<ListView> {
  const [answer, refunds] = await Promise.all([
    requestServerList(`page=${page}&page_size=${historyPageSize}`, day, query, signal),
    readLocalRefunds(),
  ]);
  const rows = toServerRows(answer, refunds);
  const label = day && _historyFormatDateRu(day);
  return {
    rows,
    emptyText:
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

async function requestServerList(
  sliceParameters: string,
  chosenDay: string | null,
  query: string,
  signal: AbortSignal,
): Promise<Answer<ServerList>> {
  // A search covers the whole day: returned goods were often bought in an earlier shift of the same day.
  const day = chosenDay ?? (query ? _historyTodayStr() : null);
  const parameters = [
    sliceParameters,
    `_t=${Date.now()}`,
    day && `date=${day}`,
    query && `q=${encodeURIComponent(query)}`,
  ];
  const path = `/api/pos/history?${parameters.filter(Boolean).join('&')}`;
  const { answer, failure } = await askServer<ServerList>(path, { timeoutMs: LIST_TIMEOUT_MS, signal });
  if (failure) throw failure;
  return answer;
}

function toServerRows({ sales }: Answer<ServerList>, refunds: RefundRecord[]): HistoryRow[] {
  return (Array.isArray(sales) ? sales : []).map((row) => {
    const names = { serverId: row.id, operationId: row.operation_id, number: row.receipt_number };
    const has_refund =
      row.has_refund || (row.type !== 'debt_payment' && Boolean(findRefundIn(refunds, names)));
    return { ...row, has_refund, _offline: false, _ts: row.created_at_ts ?? 0 };
  });
}

function withRefundMarks(sales: LocalSaleRow[], refunds: RefundRecord[]): LocalSaleRow[] {
  return sales.map((sale) => ({ ...sale, _hasLocalRefund: Boolean(findRefundIn(refunds, saleIdsOf(sale))) }));
}
