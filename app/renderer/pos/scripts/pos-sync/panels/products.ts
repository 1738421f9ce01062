/** The window that shows how old the local product list is. Its button downloads the whole list again. */
import { isDesktop } from '../../../lib/context.ts';
import { findById, setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { formatNumber } from '../../../lib/format.ts';
import { isWindowOpen, setWindowOpen } from '../../../lib/windows.ts';
import { showToast } from '../../pos-core/index.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { closeExtraFunctionsModal } from '../extra-functions.ts';
import { setButtonEnabled, updateOnlineStateAndButton } from './panel-status.ts';
import { startSyncProductsTimer, stopSyncProductsTimer, updateSyncProductsTime } from './tiles.ts';
import { formatLastSyncTime, formatRelativeTime, lastCheckTime } from './times.ts';

const SYNC_BUTTON_ID = 'forceSyncProductsBtn';
const PROGRAM_ONLY_TEXT = 'Функция доступна только в приложении кассы';

/**
 * True from the press of the button until the host has answered for both products and stock. It
 * refuses a second download, and keeps the button disabled if the window's data is loaded again
 * meanwhile.
 */
let isSyncing = false;

defineWindow('syncProductsModal', { close: closeSyncProductsModal, closesOnOutsideTouch: true });
// The listener stays for the life of the page, so it checks that the window is open before it asks
// the host for anything.
window.DesktopBridge?.onOnlineStatusChanged?.(
  () => isWindowOpen('syncProductsModal') && loadSyncProductsData(),
);

export async function openSyncProductsModal(): Promise<void> {
  if (!isDesktop()) return showToast(PROGRAM_ONLY_TEXT, 'error');
  closeExtraFunctionsModal();
  setWindowOpen('syncProductsModal');
  // Both windows share one timer, and closing the extra functions has just stopped it. So this
  // start must come after that call.
  startSyncProductsTimer();
  await loadSyncProductsData();
}

export function closeSyncProductsModal(): void {
  dropFocus();
  setWindowOpen('syncProductsModal', false);
  stopSyncProductsTimer();
}

/**
 * Runs on opening, when the connection changes and after a download. An error is only logged, and
 * the texts not yet reached keep their old values. The line about the connection comes first, so
 * it is right even if the database can't be read.
 */
export async function loadSyncProductsData(): Promise<void> {
  const host = window.DesktopBridge;
  if (!host?.getOnlineStatus || !host.getDbInfo) return;
  try {
    updateOnlineStateAndButton(
      'syncProductsLink',
      SYNC_BUTTON_ID,
      (await host.getOnlineStatus()).online,
      isSyncing,
    );
    const info = await host.getDbInfo();
    // The time of the last check and the time in `lastSync` are shown on separate lines. The first
    // falls back to the second if the host gives no time of a check.
    const checked = lastCheckTime(info);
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
  if (!host?.syncProducts) return showToast(PROGRAM_ONLY_TEXT, 'error');
  if (isSyncing) return;
  isSyncing = true;
  // Keeps the child nodes and not just the text, so that elements within the label come back too.
  const label = [...(findById(SYNC_BUTTON_ID)?.childNodes ?? [])];
  setButtonEnabled(SYNC_BUTTON_ID, false);
  setText(SYNC_BUTTON_ID, 'Синхронизация…');
  showToast('Загрузка товаров с сервера…');
  try {
    const { success, error, count = 0 } = await host.syncProducts();
    // The `finally` block runs after this return as well, so the button gets its label back.
    if (!success) return showToast(error || 'Ошибка синхронизации', 'error');
    // The product list doesn't contain the stock, so it is downloaded separately.
    const stock = await host.syncStock?.().catch(() => null);
    // A host without `syncStock` gives undefined here, and a rejected call gives null. Both lead
    // to the warning, because the products themselves have been updated.
    if (stock?.success) showToast(`Товары обновлены: ${count}\nОстатки актуализированы`);
    else showToast(`Товары обновлены: ${count}\nОстатки обновить не удалось`, 'warning');
  } catch (error) {
    console.error('Синхронизация товаров:', error);
    showToast('Ошибка синхронизации товаров', 'error');
  } finally {
    // The flag must be cleared before the data is loaded, because the loading passes it on to the
    // button. That loading also disables the button again if the till has gone offline during the
    // download.
    isSyncing = false;
    setButtonEnabled(SYNC_BUTTON_ID, true);
    findById(SYNC_BUTTON_ID)?.replaceChildren(...label);
    await loadSyncProductsData();
  }
}
