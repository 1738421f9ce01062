import { isSamePort, type PortEntry } from '../../../../devices/records.ts';
import { dropFocus } from '../../lib/focus.ts';
import { showWindow } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { say, showSettings, work } from './controls.ts';
import { type Display, display, NO_DRIVER, portsOfOthers, realPorts } from './host.ts';
import { cancelCustomerDisplayProbe } from './search.ts';
import { sendDiag } from './telemetry.ts';

const WINDOW = 'customerDisplaySettingsModal';

defineWindow(WINDOW, { close: closeCustomerDisplayModal, closesBeside: true });

export async function openCustomerDisplayModal(): Promise<void> {
  const host = display();
  if (!host) return showToast('Дисплей покупателя доступен только в кассовом приложении', 'warning');
  window.closeExtraFunctionsModal?.();
  if (!work.isSearching) {
    await fill(host);
    void sendDiag('open');
  }
  dropFocus();
  showWindow(WINDOW);
}

async function fill(host: Display): Promise<void> {
  const ports = await realPorts(host);
  const status = await host.status().catch(() => undefined);
  const saved = await host.getConfig().catch(() => undefined);
  const { skipped_scanner_port: taken } = await portsOfOthers();
  const isOffered = ({ path }: PortEntry) => path === saved?.port || !isSamePort(taken, path);
  showSettings(saved ?? {}, ports.filter(isOffered));
  if (status && !status.serial_driver_loaded) say(NO_DRIVER, 'error');
  else if (status?.is_open)
    say(`Порт ${status.port} открыт. Проверьте кнопкой «Тест» — смотрите на само табло.`);
  else if (status && saved?.enabled) {
    say(`Порт ${saved.port} не открыт. Проверьте кабель и нажмите «Тест» или «Найти дисплей».`, 'error');
  } else say('');
}

export function closeCustomerDisplayModal(): void {
  cancelCustomerDisplayProbe();
  showWindow(WINDOW, false);
  dropFocus();
}
