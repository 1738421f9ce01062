/*
 * Opens and closes the settings window of the customer's display. Opening loads the ports, the
 * driver's state and the saved settings into the controls, picks a status line from them and then
 * sends diagnostics. While a search is running, the controls belong to it and are left as they
 * are. Closing the window also stops that search.
 */
import { isSamePort, type PortEntry } from '../../../../devices/records.ts';
import { dropFocus } from '../../lib/focus.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { fillSettings, portWork, showStatus } from './controls.ts';
import { availablePorts, type DisplayBridge, displayBridge, NO_DRIVER, portsOfOtherDevices } from './host.ts';
import { cancelCustomerDisplayProbe } from './search.ts';
import { sendDiagnostics } from './telemetry.ts';

const DISPLAY_WINDOW = 'customerDisplaySettingsModal';

defineWindow(DISPLAY_WINDOW, { close: closeCustomerDisplayModal, closesOnOutsideTouch: true });

export async function openCustomerDisplayModal(): Promise<void> {
  const host = displayBridge();
  if (!host) return showToast('Дисплей покупателя доступен только в кассовом приложении', 'warning');
  window.closeExtraFunctionsModal?.();
  // A closed window's search may still be finishing its last port. Refilling now would overwrite
  // its progress, and it fills in the settings itself when it ends.
  if (!portWork.isSearching) {
    await fillWindow(host);
    void sendDiagnostics('open');
  }
  dropFocus();
  setWindowOpen(DISPLAY_WINDOW);
}

async function fillWindow(host: DisplayBridge): Promise<void> {
  const ports = await availablePorts(host);
  const status = await host.status().catch(() => undefined);
  const saved = await host.getConfig().catch(() => undefined);
  const { skipped_scanner_port: taken } = await portsOfOtherDevices();
  // The scanner's port is left out, unless it is the saved one: that stays in the list so that the
  // current setting can be shown.
  const isOffered = ({ path }: PortEntry) => path === saved?.port || !isSamePort(taken, path);
  fillSettings(saved ?? {}, ports.filter(isOffered));
  // The order matters: without the driver no port can work, so that message comes before the
  // advice about a cable. If the status can't be read, the line is cleared.
  if (status && !status.serial_driver_loaded) showStatus(NO_DRIVER, 'error');
  else if (status?.is_open)
    showStatus(`Порт ${status.port} открыт. Проверьте кнопкой «Тест» — смотрите на само табло.`);
  else if (status && saved?.enabled) {
    showStatus(
      `Порт ${saved.port} не открыт. Проверьте кабель и нажмите «Тест» или «Найти дисплей».`,
      'error',
    );
  } else showStatus('');
}

export function closeCustomerDisplayModal(): void {
  // Does no harm when no search runs, because the next one resets the flag.
  cancelCustomerDisplayProbe();
  setWindowOpen(DISPLAY_WINDOW, false);
  dropFocus();
}
