/** The printer's window. Its right column, for direct printing, is in `direct/settings-form.ts`. */
import type { PrintSettings } from '../../../../../printing/records.ts';
import { pause } from '../../../../lib/pause.ts';
import { setText } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { askServer, NO_TIMEOUT } from '../../../lib/server.ts';
import { setWindowOpen } from '../../../lib/windows.ts';
import { showToast } from '../../pos-core/index.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { closeExtraFunctionsModal } from '../../pos-sync/index.ts';
import { printerHealthRefresh } from '../health/printer-health.ts';
import { loadPrinterSettings, PRINTER_SETTINGS_PATH } from '../settings/shop-settings.ts';
import {
  _printAdoptIfNeeded,
  _printApplyLocal,
  _printLocalMode,
  _printLocalSave,
  applyPrintValues,
} from '../settings/till-settings.ts';
import { chosenSettings, findControl, WINDOW_ID } from './controls.ts';
import { _printFillPaddingSliders, printerPaddingVisibility } from './paddings.ts';
import { loadPrintersList } from './printer-list.ts';
import { takeScanOutOfField } from './stray-scan.ts';

/**
 * Before the window opens, it waits at most this long for the server's settings, and then at most this long
 * for the list of printers. A printer on the network may delay the list by a minute.
 */
const MAX_WAIT_MS = 4000;

// This runs once, when the module loads; `closePrinterSettingsModal` can be named before its
// definition because function declarations are hoisted.
defineWindow(WINDOW_ID, {
  close: closePrinterSettingsModal,
  closesOnOutsideTouch: true,
  keys: takeScanOutOfField,
});

export async function openPrinterSettingsModal(): Promise<void> {
  closeExtraFunctionsModal();
  // In offline mode nothing is reloaded, and the window shows what `printerSettings` already
  // holds.
  if (!window.isOfflineMode) await refreshSettings();
  // Only two widths can be chosen: 80 or more selects '80', while 72, 58 or a missing value
  // selects '58'.
  findControl('paperWidthSelect').value = Number(printerSettings.paper_width) >= 80 ? '80' : '58';
  _printFillPaddingSliders();
  setText(
    'printerScopeText',
    _printLocalMode() === 'legacy'
      ? 'Настройки печати общие для точки — обновите кассу, чтобы у каждой кассы были свои'
      : 'Принтер, ширина ленты, отступы и автопечать — для этой кассы',
  );
  // The race ends only the waiting. A slower `loadPrintersList` keeps running after the window has
  // opened.
  await Promise.race([loadPrintersList(), pause(MAX_WAIT_MS)]);
  printerHealthRefresh(true);
  // An error in the direct printing block is only logged, so the window still opens with its other
  // settings.
  try {
    window.initEscposUI?.();
  } catch (error) {
    console.warn('Блок прямой печати не инициализирован:', error);
  }
  printerPaddingVisibility();
  setWindowOpen(WINDOW_ID);
}

/** Loads the settings again, so that the window shows what the next receipt will use. */
async function refreshSettings(): Promise<void> {
  if (isOnline) await loadPrinterSettings(MAX_WAIT_MS, 'Ошибка загрузки настроек:');
  else await _printAdoptIfNeeded();
  // Outside 'legacy' mode this till has paddings of its own, so the shop's paddings must not
  // replace them.
  if (_printLocalMode() !== 'legacy') return;
  applyPrintValues({
    left_padding: printerSettings.left_padding,
    right_padding: printerSettings.right_padding,
  });
}

/**
 * Closing saves nothing; `savePrinterSettings` gets here only after its own work is done.
 */
export function closePrinterSettingsModal(): void {
  dropFocus();
  setWindowOpen(WINDOW_ID, false);
}

/**
 * The mode decides where the values go: to this till, to the shop through the server, or, for
 * 'legacy' in offline mode, only into the values applied here.
 */
export async function savePrinterSettings(): Promise<void> {
  try {
    window.escposCollect?.();
  } catch (error) {
    console.warn('Настройки прямой печати не сохранены:', error);
  }
  const values = chosenSettings();
  if (_printLocalMode() !== 'legacy') {
    // If this save fails with an exception, nothing is applied, no success is reported and the
    // window stays open.
    await _printLocalSave(values);
    _printApplyLocal();
    reportSavedAndClose('Настройки печати сохранены для этой кассы');
  } else if (window.isOfflineMode) {
    applyPrintValues(values);
    reportSavedAndClose('Настройки сохранены локально');
  } else await savePrinterSettingsForShop(values);
}

async function savePrinterSettingsForShop(values: PrintSettings): Promise<void> {
  const { answer, failure } = await askServer(PRINTER_SETTINGS_PATH, {
    method: 'PUT',
    body: values,
    timeoutMs: NO_TIMEOUT,
  });
  // After a refusal or a failed request the window stays open with the chosen values, and
  // `printerSettings` is unchanged.
  if (!answer.success) return showToast(failure ? 'Ошибка сервера' : 'Ошибка сохранения', 'error');
  // This overwrites only the keys present in `values` and keeps the same shared object, so other
  // settings in it survive.
  Object.assign(printerSettings, values);
  applyPrintValues(values);
  reportSavedAndClose('Настройки сохранены');
}

function reportSavedAndClose(how: string): void {
  showToast(how, 'success');
  closePrinterSettingsModal();
}
