/** The installer ends the program. So it opens only over an empty receipt, with all money on the server. */
import { errorText } from '../../../../../records/result.ts';
import { make } from '../../../../lib/elements.ts';
import { find } from '../../../lib/dom.ts';
import { track } from '../../../lib/track.ts';
import { refusedToLeave } from '../../../lib/way-out.ts';
import { updateInfo } from './download.ts';
import { showUpdateModal } from './states.ts';
import {
  closeUpdateModal,
  fillUpdateWindow,
  isUpdateWindowOpen,
  key,
  line,
  mainKey,
  setEnding,
  state,
  TILE_PATH,
} from './window.ts';

const UNKNOWN = -1;

let isInstalling = false;
let _updateSyncInFlight = false;

const understood = () => key('Понятно', closeUpdateModal);

export async function runInstaller(): Promise<void> {
  if (!updateInfo?.installerPath || !window.DesktopBridge || isInstalling) return;
  isInstalling = true;
  const unsent = await countUnsent();
  const maySend = unsent > 0 && (await canSendNow());
  // Last, for a scan or Escape may have come while the host was asked.
  if (!refusedToLeave() && isUpdateWindowOpen()) {
    if (cart.length > 0 || unsent > 0) showBlocked(unsent, maySend);
    else if (await launch(updateInfo.installerPath)) return;
  }
  isInstalling = false;
}

async function countUnsent(): Promise<number> {
  try {
    return (await window.DesktopBridge?.getAllUnsyncedCounts?.())?.total ?? 0;
  } catch {
    return UNKNOWN;
  }
}

async function canSendNow(): Promise<boolean> {
  const host = window.DesktopBridge;
  if (!host?.forceSyncAll) return false;
  return !host.getOnlineStatus || (await host.getOnlineStatus().catch(() => null))?.online === true;
}

function showBlocked(unsent: number, maySend: boolean): void {
  const onlyUnsent = cart.length === 0;
  const offersSending = onlyUnsent && maySend;
  const reasons = [
    !onlyUnsent && 'в корзине есть товары — завершите или отмените продажу',
    unsent > 0 && `есть неотправленные на сервер продажи (${unsent})`,
  ].filter((reason) => reason !== false);
  fillUpdateWindow(
    [
      line('Сейчас устанавливать нельзя:', 'update-lead'),
      make('ul', { className: 'update-reasons' }, ...reasons.map((reason) => make('li', {}, reason))),
      onlyUnsent && !offersSending && line('Нет связи с сервером — продажи отправятся при её появлении.'),
      line(`Обновление уже скачано — вернитесь в ${TILE_PATH}, когда будете готовы.`, 'update-quiet'),
    ],
    [...(offersSending ? [mainKey('Отправить и установить', syncBeforeInstall)] : []), understood()],
  );
  track('pos.update.install_blocked', {
    reasons: reasons.join('; '),
    sync_offered: offersSending,
  });
}

/** Answers whether the installer is open. */
async function launch(path: string): Promise<boolean> {
  setEnding(true);
  showUpdateModal('downloaded');
  for (const button of find('updateModalButtons')?.querySelectorAll('button') ?? []) button.disabled = true;
  find('installUpdateBtn')?.replaceChildren('Запускается...');
  track('pos.update.install_started', { installer: updateInfo?.latestVersion ?? '' });
  window.posDebugFlush?.();
  const answer = await window.DesktopBridge?.runInstaller?.(path).catch((failure) => ({
    success: false,
    error: errorText(failure),
  }));
  if (answer?.success) return true;
  setEnding(false);
  // The file may be gone: "Повторить" must ask the host again, not offer the same one for ever.
  if (updateInfo) updateInfo.installerPath = undefined;
  showUpdateModal(
    'error',
    answer?.error || 'Не удалось запустить установщик. Попробуйте скачать обновление заново.',
  );
  return false;
}

/** Once for each press: what the server refuses for good, no repeating would bring up. */
export async function syncBeforeInstall(): Promise<void> {
  fillUpdateWindow([state('spinner', line('Отправляю продажи на сервер...'))], []);
  if (_updateSyncInFlight) return;
  _updateSyncInFlight = true;
  try {
    await window.DesktopBridge?.forceSyncAll?.();
    const remaining = await countUnsent();
    track('pos.update.sync_before_install', { remaining });
    if (remaining === 0) {
      // Should the installation be refused, the window has its keys again.
      if (isUpdateWindowOpen()) showUpdateModal('downloaded');
      return await runInstaller();
    }
    showUnsent(
      `Не удалось отправить данные${remaining > 0 ? ` (осталось ${remaining})` : ''}.`,
      `Попробуйте позже или обратитесь в поддержку. Обновление уже скачано — установка через ${TILE_PATH}.`,
    );
  } catch (error) {
    showUnsent('Ошибка синхронизации', errorText(error));
  } finally {
    _updateSyncInFlight = false;
  }
}

function showUnsent(lead: string, text: string): void {
  if (isUpdateWindowOpen()) fillUpdateWindow([line(lead, 'update-lead'), line(text)], [understood()]);
}
