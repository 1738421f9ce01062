/** Reads sales from the local database. Functions that load lists throw if the request to the host fails. */
import { formatClockTime } from '../../lib/format.ts';
import type { SaleIds } from '../../lib/local-refunds.ts';
import type { HistoryRow, LocalSaleRow } from './records.ts';
import { _histTs } from './texts.ts';

const LOCAL_HISTORY_SHOW = 50;
/** A search shows more rows, because a short number matches nearly every receipt. */
const LOCAL_HISTORY_SEARCH_SHOW = 200;
const LOCAL_HISTORY_FETCH = 2000;
const MAX_UNSENT_MATCHES = 500;
/** Version 3.0.7. Older hosts sorted times as texts, so a new sale could be far down in the list. */
const SORTS_BY_TIME_SINCE_VERSION = 3_000_007;

type SalesAnswer = { success?: boolean; sales?: unknown[] } | undefined;

const rowsOfAnswer = (answer: SalesAnswer) => ((answer?.success && answer.sales) || []) as LocalSaleRow[];

const sortNewestFirst = (rows: LocalSaleRow[]) =>
  rows.toSorted((a, b) => _histTs(b.created_at) - _histTs(a.created_at));

let _localDbSortsByTimePromise: Promise<boolean> | undefined;

export function _localDbSortsByTime(): Promise<boolean> {
  _localDbSortsByTimePromise ??= readHostVersion().then(
    (version) => version >= SORTS_BY_TIME_SINCE_VERSION,
    () => false,
  );
  return _localDbSortsByTimePromise;
}

async function readHostVersion(): Promise<number> {
  const text = String(await window.DesktopBridge?.getAppVersion?.());
  const [major = 0, minor = 0, patch = 0] = text.split('.').map((part) => Number.parseInt(part, 10) || 0);
  return major * 1e6 + minor * 1e3 + patch;
}

export async function _fetchLocalSalesHistory(
  query = '',
): Promise<{ success: boolean; sales: LocalSaleRow[] }> {
  const trimmedQuery = query.trim();
  const maxRows = trimmedQuery ? LOCAL_HISTORY_SEARCH_SHOW : LOCAL_HISTORY_SHOW;
  const searchHistory = window.DesktopBridge?.searchOfflineSalesHistory;
  const answer = await (searchHistory
    ? searchHistory(trimmedQuery, maxRows)
    : trimmedQuery
      ? searchOnOldHost(trimmedQuery)
      : readNewestSales());
  return {
    success: Boolean(answer?.success),
    sales: sortNewestFirst(rowsOfAnswer(answer)).slice(0, maxRows),
  };
}

/**
 * The rows of the history list contain no goods, except from an older host. So the whole sale is loaded here.
 * Null if it can't be found.
 */
export async function readWholeSale(row: LocalSaleRow): Promise<LocalSaleRow | null> {
  const read = window.DesktopBridge?.getOfflineSale;
  if (!read) return row;
  const answer = await read(row.id).catch(() => null);
  return answer?.sale ? { ...row, ...(answer.sale as Partial<LocalSaleRow>) } : null;
}

async function readNewestSales(): Promise<SalesAnswer> {
  const count = (await _localDbSortsByTime()) ? LOCAL_HISTORY_SHOW : LOCAL_HISTORY_FETCH;
  return window.DesktopBridge!.getOfflineSalesHistory!(count);
}

/** An older host searches only by goods, so receipt numbers are searched here. */
async function searchOnOldHost(query: string): Promise<SalesAnswer> {
  const host = window.DesktopBridge!;
  const [byProduct, all] = await Promise.all([
    host.getOfflineSalesHistoryByProduct!(query, LOCAL_HISTORY_FETCH),
    host.getOfflineSalesHistory!(LOCAL_HISTORY_FETCH),
  ]);
  const matchesReceiptNumber = ({ receipt_number }: LocalSaleRow) =>
    String(receipt_number ?? '')
      .toLowerCase()
      .includes(query.toLowerCase());
  const found = new Map<string, LocalSaleRow>();
  for (const row of [...rowsOfAnswer(byProduct), ...rowsOfAnswer(all).filter(matchesReceiptNumber)]) {
    const key = row.server_sale_id ? `srv:${row.server_sale_id}` : `loc:${row.id}`;
    if (!found.has(key)) found.set(key, row);
  }
  return { success: byProduct?.success || all?.success, sales: [...found.values()] };
}

/** The sales that the server doesn't have yet, newest first. */
export async function readUnsentSales(query: string): Promise<LocalSaleRow[]> {
  const host = window.DesktopBridge!;
  if (query) {
    const found = rowsOfAnswer(await host.getOfflineSalesHistoryByProduct!(query, MAX_UNSENT_MATCHES));
    return sortNewestFirst(found.filter((row) => !row.server_sale_id && Number(row.synced) !== 1));
  }
  const answer = await host.getUnsyncedSales!();
  return sortNewestFirst((Array.isArray(answer) ? answer : (answer?.sales ?? [])) as LocalSaleRow[]);
}

function _histOfflineTimeDisplay(iso?: string): string {
  return _histTs(iso) ? formatClockTime(new Date(iso!)) : '';
}

export function _normalizeOfflineHistoryRow(row: LocalSaleRow, cacheIndex: number): HistoryRow {
  return {
    type: 'sale',
    _offline: true,
    _cacheIndex: cacheIndex,
    _ts: _histTs(row.created_at),
    id: row.id,
    receipt_number: row.receipt_number,
    total: row.total,
    discount_amount: row.discount_amount ?? 0,
    service_fee_amount: row.service_fee_amount,
    payment_method: row.payment_method,
    created_at_display: _histOfflineTimeDisplay(row.created_at),
    operation_id: row.operation_id ?? null,
    fiscal_number: null,
    has_refund: Boolean(row._hasLocalRefund),
  };
}

export function saleIdsOf({ server_sale_id, operation_id, receipt_number }: LocalSaleRow): SaleIds {
  return { serverId: server_sale_id, operationId: operation_id, number: receipt_number };
}
