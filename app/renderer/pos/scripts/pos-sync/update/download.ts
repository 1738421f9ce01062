/** From the tile to a checked installer on the disk. The download is the host's: closing the window doesn't stop it. */
import { errorText } from '../../../../../records/result.ts';
import type { DownloadResult, UpdateCheck } from '../../../../../updates/bridge.ts';
import { showToast } from '../../pos-core/index.ts';
import { closeExtraFunctionsModal } from '../extra-functions.ts';
import { _tryShowDownloadedToast, NOTICE_MS } from './update-notices.ts';
import { _updateUiBusy, isUpdateWindowOpen } from './window.ts';
import { showDownloadPercent, showUpdateModal } from './window-states.ts';

/** The last check that found an update; with `installerPath` once that is here. */
export let updateInfo: UpdateCheck | undefined;
let _updateDownloadInFlight = false;
/** The bridge never drops a listener. */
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
  // An earlier check may answer after the cashier has gone on from a later one.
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
