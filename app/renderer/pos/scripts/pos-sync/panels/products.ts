/** How fresh this computer's catalogue is, and the key that fetches all of it anew. */
import { isDesktop } from '../../../lib/context.ts';
import { find, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { formatNumber } from '../../../lib/format.ts';
import { isOpen, showWindow } from '../../../lib/windows.ts';
import { showToast } from '../../pos-core/index.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { closeExtraFunctionsModal } from '../extra-functions.ts';
import { enable, showLink } from './link.ts';
import { startSyncProductsTimer, stopSyncProductsTimer, updateSyncProductsTime } from './tiles.ts';
import { formatLastSyncTime, formatRelativeTime, lastCheckOf } from './times.ts';

const KEY = 'forceSyncProductsBtn';
const PROGRAM_ONLY = 'Функция доступна только в приложении кассы';

let isFetching = false;

defineWindow('syncProductsModal', { close: closeSyncProductsModal, closesBeside: true });
window.DesktopBridge?.onOnlineStatusChanged?.(() => isOpen('syncProductsModal') && loadSyncProductsData());

export async function openSyncProductsModal(): Promise<void> {
  if (!isDesktop()) return showToast(PROGRAM_ONLY, 'error');
  closeExtraFunctionsModal();
  showWindow('syncProductsModal');
  startSyncProductsTimer();
  await loadSyncProductsData();
}

export function closeSyncProductsModal(): void {
  dropFocus();
  showWindow('syncProductsModal', false);
  stopSyncProductsTimer();
}

export async function loadSyncProductsData(): Promise<void> {
  const host = window.DesktopBridge;
  if (!host?.getOnlineStatus || !host.getDbInfo) return;
  try {
    showLink('syncProductsLink', KEY, (await host.getOnlineStatus()).online, isFetching);
    const info = await host.getDbInfo();
    const checked = lastCheckOf(info);
    setText('syncProductsCount', formatNumber(info.productsCount ?? 0));
    setText(
      'syncProductsChecked',
      checked ? `${formatLastSyncTime(checked)} (${formatRelativeTime(checked)})` : '—',
    );
    setText('syncProductsChanged', formatLastSyncTime(info.lastSync));
    await updateSyncProductsTime();
  } catch (error) {
    console.error('Состояние базы товаров:', error);
  }
}

export async function forceSyncProducts(): Promise<void> {
  const host = window.DesktopBridge;
  if (!host?.syncProducts) return showToast(PROGRAM_ONLY, 'error');
  if (isFetching) return;
  isFetching = true;
  const label = [...(find(KEY)?.childNodes ?? [])];
  enable(KEY, false);
  setText(KEY, 'Синхронизация…');
  showToast('Загрузка товаров с сервера…');
  try {
    const { success, error, count = 0 } = await host.syncProducts();
    if (!success) return showToast(error || 'Ошибка синхронизации', 'error');
    // The catalogue comes without its stock.
    const stock = await host.syncStock?.().catch(() => null);
    if (stock?.success) showToast(`Товары обновлены: ${count}\nОстатки актуализированы`);
    else showToast(`Товары обновлены: ${count}\nОстатки обновить не удалось`, 'warning');
  } catch (error) {
    console.error('Синхронизация товаров:', error);
    showToast('Ошибка синхронизации товаров', 'error');
  } finally {
    isFetching = false;
    enable(KEY, true);
    find(KEY)?.replaceChildren(...label);
    await loadSyncProductsData();
  }
}
