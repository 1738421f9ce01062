/**
 * Lets the host look for a new program and download its installer. The download goes on if the cashier closes
 * the window.
 */
import { errorText } from '../../../../../records/result.ts';
import type { DownloadResult, UpdateCheck } from '../../../../../updates/bridge.ts';
import { showToast } from '../../pos-core/index.ts';
import { closeExtraFunctionsModal } from '../extra-functions.ts';
import { _tryShowDownloadedToast, NOTICE_MS } from './update-notices.ts';
import { _updateUiBusy, isUpdateWindowOpen } from './window.ts';
import { showDownloadPercent, showUpdateModal } from './window-states.ts';

/** The result of the last check that found an update. It gets `installerPath` after the download. */
export let updateInfo: UpdateCheck | undefined;
let _updateDownloadInFlight = false;
/** Subscribe only once, because the bridge can't remove a listener. */
let _updateProgressSubscribed = false;
let downloadPercent = 0;

export async function checkForAppUpdates(): Promise<void> {
  closeExtraFunctionsModal();
  if (updateInfo?.installerPath) return showUpdateModal('downloaded');
  if (_updateDownloadInFlight) return showDownloadProgress();
  showUpdateModal('checking');
  const host = window.DesktopBridge;
  if (!host?.checkForAppUpdates)
    return showUpdateModal('error', 'Функция обновления недоступна в этом режиме');

  const check = await host.checkForAppUpdates().catch((error): UpdateCheck => ({ error: errorText(error) }));
  // This answer is too late: the cashier has already started the download after another check.
  if (_updateDownloadInFlight) return;
  if (check.hasUpdate) updateInfo = check;
  if (!isUpdateWindowOpen()) return;
  if (check.error) showUpdateModal('error', check.error);
  else if (!check.hasUpdate) showUpdateModal('uptodate', check);
  else showUpdateModal(check.installerPath ? 'downloaded' : 'available', check);
}

export async function startDownload(): Promise<void> {
  const [info, host] = [updateInfo, window.DesktopBridge];
  if (!info?.downloadUrl || !host?.downloadUpdate) return;
  if (_updateDownloadInFlight) return showDownloadProgress();
  _updateDownloadInFlight = true;
  downloadPercent = 0;
  showDownloadProgress();
  if (!_updateProgressSubscribed) {
    _updateProgressSubscribed = true;
    host.onDownloadProgress?.((done) => {
      downloadPercent = done;
      showDownloadPercent(done);
    });
  }

  const { success, path, error } = await host
    .downloadUpdate(info.downloadUrl, info.size ?? 0, info.sha256)
    .catch((failure): DownloadResult => ({ success: false, error: errorText(failure) }));
  _updateDownloadInFlight = false;
  if (success) {
    info.installerPath = path;
    if (isUpdateWindowOpen()) showUpdateModal('downloaded');
    else _tryShowDownloadedToast();
  } else if (isUpdateWindowOpen()) showUpdateModal('error', error || 'Ошибка скачивания');
  else if (!_updateUiBusy()) showToast('Не удалось скачать обновление кассы', 'error', NOTICE_MS);
}

function showDownloadProgress(): void {
  showUpdateModal('downloading');
  showDownloadPercent(downloadPercent);
}
