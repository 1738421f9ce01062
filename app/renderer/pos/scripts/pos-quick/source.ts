/**
 * Loads one page of groups, or of the products in a group. It comes from the server or, without the server,
 * from the local database.
 */
import type { Product, QuickCategory } from '../../../../records/product.ts';
import { isDesktop } from '../../lib/context.ts';
import { askServer, replyError } from '../../lib/server.ts';
import type { Paging } from '../../lib/tiles.ts';
import { posFlag, posNetErrKind, posWaitNote, setOnlineStatus } from '../pos-core/index.ts';
import { _localProductToPos, withPrice } from '../pos-search/index.ts';

/** Milliseconds after a failure in which the server is not asked, because each touch would cost a second. */
const QUICK_SERVER_FAIL_MEMO_MS = 30_000;
const NO_GROUPS = 'Нет категорий быстрых товаров.';
const NO_PRODUCTS = { note: ['В этой категории нет товаров'] };

/** A time of `performance.now()`, which doesn't jump when the computer's clock is changed. */
let _quickServerFailUntil = 0;

export type QuickPage = Paging & ({ groups: QuickCategory[] } | { products: Product[] } | { note: string[] });

/** Without `groupId` it loads the groups. Never throws: after a failure the page has only a note. */
export async function fetchQuickPage(
  groupId: number | null,
  page: number,
  signal: AbortSignal,
): Promise<QuickPage> {
  const avoidsServer = staysOnlineAfterFailure() && performance.now() < _quickServerFailUntil;
  if (isDesktop() && (!isOnline || localSearchMode || avoidsServer)) {
    return loadLocalPage(groupId, page).catch(() => ({ note: ['Ошибка загрузки быстрых товаров'] }));
  }
  const group = groupId === null ? '' : `category_id=${encodeURIComponent(groupId)}&`;
  const reply = await askServer<ServerPage>(`/api/pos/quick-products?${group}page=${page}`, { signal });
  if (signal.aborted) return { note: [] };
  const answered = reply.ok && pageFromAnswer(reply.answer);
  if (answered) return answered;

  posWaitNote(`quick_${reply.ok ? 'render' : posNetErrKind(replyError(reply))}`);
  if (!isDesktop()) return { note: ['Недоступно'] };
  if (staysOnlineAfterFailure()) _quickServerFailUntil = performance.now() + QUICK_SERVER_FAIL_MEMO_MS;
  else if (isOnline) setOnlineStatus(false);
  return loadLocalPage(groupId, page).catch(() => ({ note: ['Ошибка загрузки'] }));
}

/**
 * True when a failure must not switch the till to offline. On the online page the host decides about that, so
 * the page only remembers the failure.
 */
function staysOnlineAfterFailure(): boolean {
  return !window.isOfflineMode && posFlag('quick_no_offline');
}

type ServerPage = Paging & { type?: string; items?: unknown };

/** Null when the answer can't be shown. */
function pageFromAnswer({ type, items, page, pages }: ServerPage): QuickPage | null {
  if (!Array.isArray(items) || !items.every(Boolean)) return null;
  if (type !== 'categories')
    return { ...(items.length > 0 ? { products: items.map(withPrice) } : NO_PRODUCTS), page, pages };
  if (items.length > 0) return { groups: items, page, pages };
  return { note: [NO_GROUPS, 'Настройте их в разделе Товары → Быстрые товары'] };
}

async function loadLocalPage(groupId: number | null, asked: number): Promise<QuickPage> {
  const host = window.DesktopBridge!;
  if (groupId !== null) {
    const { success, items, page, pages } = await host.getQuickProductsOffline!(groupId, asked);
    if (!success || !items?.length) return NO_PRODUCTS;
    return { products: items.map((row) => _localProductToPos(row, null)), page, pages };
  }
  const { success, categories, page, pages } = await host.getQuickCategoriesOffline!(asked);
  if (success && categories?.length) return { groups: categories, page, pages };
  return { note: [NO_GROUPS, 'Синхронизируйте данные при подключении к сети.'] };
}
