/** The buttons "Проверить порт" and "Найти сканер". The host reads serial ports while the cashier scans. */
import { errorText } from '../../../../../records/result.ts';
import { type ScannerBridge, scannerBridge, scannerSettings } from '../state.ts';
import { chosenSettings, fillControls, showSerialStatus } from './controls.ts';
import { portCheck, saveScannerHwConfig } from './save-settings.ts';

const PROBE_MS = 8000;
const SEARCH_MS = 20_000;

/**
 * Lets one probe or search run at a time and ignores a second click meanwhile. The error is caught
 * before the flag is cleared, so a failed request does not block the buttons. The timer in
 * `armAutoRevert` also reads the flag and waits while it is set.
 */
async function runExclusively(work: (host: ScannerBridge) => Promise<void>): Promise<void> {
  const host = scannerBridge();
  if (!host || portCheck.isBusy) return;
  portCheck.isBusy = true;
  await work(host).catch((error) => showSerialStatus(`⚠ Ошибка: ${errorText(error)}`, 'error'));
  portCheck.isBusy = false;
}

export function probeScannerPort(): Promise<void> {
  return runExclusively(async (host) => {
    const { port, baud } = chosenSettings();
    if (!port) return showSerialStatus('Сначала выберите порт.', 'warning');
    showSerialStatus(`⏳ Слушаю ${port} 8 секунд — отсканируйте штрихкод...`);
    // Uses the port and speed from the controls, so a choice can be tested before it is saved.
    const heard = await host.probe({ port, baud, ms: PROBE_MS });
    if (!heard?.ok) return showSerialStatus(`⚠ ${heard?.error || 'Не удалось открыть порт'}`, 'error');
    const message = heard.bytes
      ? `Пришло ${heard.bytes} байт: «${heard.text}». ${heard.verdict}`
      : heard.verdict;
    if (heard.readable) showSerialStatus(`✓ ${message}`, 'success');
    else showSerialStatus(`⚠ ${message}`, 'warning');
  });
}

export function findScannerPort(): Promise<void> {
  return runExclusively(async (host) => {
    showSerialStatus('⏳ Ищу сканер: отсканируйте любой штрихкод (жду до 20 секунд)...');
    const found = await host.find({ waitMs: SEARCH_MS });
    if (!found?.ok) return showSerialStatus(`⚠ ${found?.error || 'Сканер не найден'}`, 'warning');
    const { port, baud, sample } = found;
    // `fillControls` selects from `scannerSettings`, and the save then reads the controls, so
    // these three steps depend on their order. The mode is passed explicitly, because the stored
    // one may still be `trap`.
    Object.assign(scannerSettings, { port, baud });
    await fillControls(host, 'serial');
    // `true` skips the one-minute trial, because the search has just heard the scanner. On failure
    // the save's own message stays.
    if (!(await saveScannerHwConfig(true))) return;
    showSerialStatus(
      `✓ Сканер найден на ${port} @ ${baud}${sample ? ` (прочитано: ${sample})` : ''}. Режим сохранён.`,
      'success',
    );
  });
}
