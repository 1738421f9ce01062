/**
 * Saves each change immediately. If the direct mode gets no code within a minute, it is switched off again.
 */
import { errorText } from '../../../../../records/result.ts';
import { createLatestTracker } from '../../../lib/latest-tracker.ts';
import { showToast } from '../../pos-core/index.ts';
import { type ScannerBridge, scannerBridge, scannerSettings } from '../state.ts';
import { chosenSettings, fillControls, renderMode, selectMode, showSerialStatus } from './controls.ts';

const REVERT_AFTER_MS = 60_000;
const WHILE_LISTENING_MS = 5000;

/** `isBusy` is true while the till tests a port or looks for the scanner. */
export const portCheck = { isBusy: false };

let revertTimer: ReturnType<typeof setTimeout> | undefined;
const nextSave = createLatestTracker();

/**
 * Returns whether the chosen settings are now in use. `isProved` means that the port has just received a
 * code. Then the direct mode is not switched off after a minute without codes.
 */
export async function saveScannerHwConfig(isProved = false): Promise<boolean> {
  const host = scannerBridge();
  const choice = chosenSettings();
  if (!host) return false;
  renderMode();
  if (choice.mode === 'serial' && !choice.port) {
    showSerialStatus('Сначала выберите порт или нажмите «Найти сканер».', 'warning');
    return false;
  }
  const isLatest = nextSave();
  showSerialStatus('Сохраняю...');
  try {
    const answer = await host.saveConfig(choice);
    if (!answer.unsaved) Object.assign(scannerSettings, choice);
    if (!isLatest()) return false;
    if (answer.unsaved) await fillControls(host);
    if (!answer.ok) showSerialStatus(`⚠ ${answer.error || 'Не удалось открыть порт'}`, 'error');
    else if (choice.mode === 'trap') {
      clearTimeout(revertTimer);
      showSerialStatus(
        '✓ Вернулись к обычному режиму — сканер снова печатает в поле поиска, COM-порт закрыт.',
        'success',
      );
      showToast('Вернул обычный режим — как было');
    } else if (isProved) clearTimeout(revertTimer);
    else {
      showSerialStatus(
        `✓ Порт ${choice.port} открыт на ${choice.baud}. Сканируйте — код пойдёт в кассу. Если за минуту ничего не придёт, касса вернёт обычный режим сама.`,
        'success',
      );
      await armAutoRevert(host);
    }
    return answer.ok;
  } catch (error) {
    showSerialStatus(`⚠ Ошибка: ${errorText(error)}`, 'error');
    return false;
  }
}

export function onScannerHwModeChange(): Promise<boolean> {
  return saveScannerHwConfig();
}

export function cancelScannerDirectMode(): Promise<boolean> {
  selectMode('trap');
  return saveScannerHwConfig();
}

async function receivedCodeCount(host: ScannerBridge): Promise<number | undefined> {
  const status = await host.status().catch(() => undefined);
  return status && (status.stats?.codes ?? 0);
}

async function armAutoRevert(host: ScannerBridge): Promise<void> {
  clearTimeout(revertTimer);
  const before = (await receivedCodeCount(host)) ?? 0;
  const scheduleCheck = (ms: number) => {
    clearTimeout(revertTimer);
    revertTimer = setTimeout(leaveDirectModeIfUnused, ms);
  };
  async function leaveDirectModeIfUnused(): Promise<void> {
    // The cashier is still looking for the port, and saving the settings would end that search.
    if (portCheck.isBusy) return scheduleCheck(WHILE_LISTENING_MS);
    const now = await receivedCodeCount(host);
    if (chosenSettings().mode !== 'serial' || now === undefined || now > before) return;
    void cancelScannerDirectMode();
    showSerialStatus('⚠ За минуту прямой режим не принял ни одного кода — вернул обычный режим.', 'warning');
    showToast('Прямой режим ничего не принял — вернул как было', 'warning');
  }
  scheduleCheck(REVERT_AFTER_MS);
}
