/**
 * Opens the installer, which ends the program. So the receipt must be empty, and all money records must be
 * sent. Stuck sales and repayments, and refunds that the server will never book, don't count.
 */
import { errorText } from '../../../../../records/result.ts';
import { makeElement } from '../../../../lib/elements.ts';
import { findById } from '../../../lib/dom.ts';
import { refuseToLeavePage } from '../../../lib/leave-page.ts';
import { trackEvent } from '../../../lib/track-event.ts';
import { updateInfo } from './download.ts';
import {
  closeUpdateModal,
  fillUpdateWindow,
  isUpdateWindowOpen,
  makeMainUpdateButton,
  makeUpdateButton,
  paragraph,
  setProgramEnding,
  statusBlock,
  TILE_PATH,
} from './window.ts';
import { showUpdateModal } from './window-states.ts';

/** Below 0, so that a failed count doesn't block the installer. */
const UNKNOWN_COUNT = -1;

let isInstalling = false;
let _updateSyncInFlight = false;

const closeButton = () => makeUpdateButton('Понятно', closeUpdateModal);

export async function runInstaller(): Promise<void> {
  if (!updateInfo?.installerPath || !window.DesktopBridge || isInstalling) return;
  isInstalling = true;
  const unsentCount = await countUnsentRecords();
  const canUpload = unsentCount > 0 && (await canUploadNow());
  // Check this last. The cashier may have scanned goods or closed the window while the host was answering.
  if (!refuseToLeavePage() && isUpdateWindowOpen()) {
    if (cart.length > 0 || unsentCount > 0) showInstallBlocked(unsentCount, canUpload);
    else if (await launchInstaller(updateInfo.installerPath)) return;
  }
  isInstalling = false;
}

async function countUnsentRecords(): Promise<number> {
  try {
    return (await window.DesktopBridge?.getAllUnsyncedCounts?.())?.total ?? 0;
  } catch {
    return UNKNOWN_COUNT;
  }
}

async function canUploadNow(): Promise<boolean> {
  const host = window.DesktopBridge;
  if (!host?.forceSyncAll) return false;
  return !host.getOnlineStatus || (await host.getOnlineStatus().catch(() => null))?.online === true;
}

function showInstallBlocked(unsentCount: number, canUpload: boolean): void {
  const isCartEmpty = cart.length === 0;
  const offersUpload = isCartEmpty && canUpload;
  const reasons = [
    !isCartEmpty && 'в корзине есть товары — завершите или отмените продажу',
    unsentCount > 0 && `есть неотправленные на сервер продажи (${unsentCount})`,
  ].filter((reason) => reason !== false);
  fillUpdateWindow(
    [
      paragraph('Сейчас устанавливать нельзя:', 'update-lead'),
      makeElement(
        'ul',
        { className: 'update-reasons' },
        ...reasons.map((reason) => makeElement('li', {}, reason)),
      ),
      isCartEmpty &&
        !offersUpload &&
        paragraph('Нет связи с сервером — продажи отправятся при её появлении.'),
      paragraph(`Обновление уже скачано — вернитесь в ${TILE_PATH}, когда будете готовы.`, 'update-quiet'),
    ],
    [
      ...(offersUpload ? [makeMainUpdateButton('Отправить и установить', syncBeforeInstall)] : []),
      closeButton(),
    ],
  );
  trackEvent('pos.update.install_blocked', {
    reasons: reasons.join('; '),
    sync_offered: offersUpload,
  });
}

/** Returns whether the installer was opened. */
async function launchInstaller(path: string): Promise<boolean> {
  setProgramEnding(true);
  showUpdateModal('downloaded');
  for (const button of findById('updateModalButtons')?.querySelectorAll('button') ?? [])
    button.disabled = true;
  findById('installUpdateBtn')?.replaceChildren('Запускается...');
  trackEvent('pos.update.install_started', { installer: updateInfo?.latestVersion ?? '' });
  window.posDebugFlush?.();
  const answer = await window.DesktopBridge?.runInstaller?.(path).catch((failure) => ({
    success: false,
    error: errorText(failure),
  }));
  if (answer?.success) return true;
  setProgramEnding(false);
  // The file may be missing, so "Повторить" must ask the host again instead of offering the same file.
  if (updateInfo) updateInfo.installerPath = undefined;
  showUpdateModal(
    'error',
    answer?.error || 'Не удалось запустить установщик. Попробуйте скачать обновление заново.',
  );
  return false;
}

/**
 * Uploads only once for each press of "Отправить и установить". More tries would not help with records that
 * the server refuses each time.
 */
export async function syncBeforeInstall(): Promise<void> {
  fillUpdateWindow([statusBlock('spinner', paragraph('Отправляю продажи на сервер...'))], []);
  if (_updateSyncInFlight) return;
  _updateSyncInFlight = true;
  try {
    await window.DesktopBridge?.forceSyncAll?.();
    const remaining = await countUnsentRecords();
    trackEvent('pos.update.sync_before_install', { remaining });
    if (remaining === 0) {
      // Show the buttons again, in case the installer can't be opened now.
      if (isUpdateWindowOpen()) showUpdateModal('downloaded');
      return await runInstaller();
    }
    showUploadFailure(
      `Не удалось отправить данные${remaining > 0 ? ` (осталось ${remaining})` : ''}.`,
      `Попробуйте позже или обратитесь в поддержку. Обновление уже скачано — установка через ${TILE_PATH}.`,
    );
  } catch (error) {
    showUploadFailure('Ошибка синхронизации', errorText(error));
  } finally {
    _updateSyncInFlight = false;
  }
}

function showUploadFailure(lead: string, text: string): void {
  if (isUpdateWindowOpen())
    fillUpdateWindow([paragraph(lead, 'update-lead'), paragraph(text)], [closeButton()]);
}
