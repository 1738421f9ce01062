/*
 * Loads the host's printers into the select of the settings window and keeps the note beside it in
 * step. The saved printer stands in while the host answers, and again if the answer is empty or
 * fails. Every change of the options goes through one function, which also sets the selected
 * value. The tracker is shared by all loads, so when two overlap, the older one leaves the select
 * alone.
 */
import type { Printer } from '../../../../../printing/records.ts';
import { setText } from '../../../lib/dom.ts';
import { createLatestTracker } from '../../../lib/latest-tracker.ts';
import { showToast } from '../../pos-core/index.ts';
import { printerHealthRefresh } from '../health/printer-health.ts';
import { findControl } from './controls.ts';

const startListLoad = createLatestTracker();

export async function loadPrintersList(): Promise<void> {
  const isLatest = startListLoad();
  const host = window.DesktopBridge;
  findControl('printerSelect').disabled = !host?.getPrinters;
  // Without a host that can list printers, only the placeholder remains, and the select was
  // disabled just above.
  if (!host?.getPrinters) return showPrinters([], 'Автопечать работает только в приложении Torvel Cashier');

  // Show the saved printer until the list is loaded. Otherwise saving or a test print
  // would use an empty name.
  const savedName = printerSettings.printer_name ?? '';
  const savedPrinterOption = (mark = '') =>
    savedName ? [new Option(savedName + mark, savedName, false, true)] : [];
  showPrinters(savedPrinterOption(' (загружаю список…)'), 'Загружаю список принтеров…');
  const toOption = ({ name, displayName, isDefault }: Printer) =>
    new Option(displayName + (isDefault ? ' (по умолчанию)' : ''), name, false, name === savedName);
  try {
    const { success, printers } = await host.getPrinters();
    // Check after the wait: a newer load may have started meanwhile, and this answer must not
    // overwrite its options.
    if (!isLatest()) return;
    if (success && printers?.length) showPrinters(printers.map(toOption), 'Выберите принтер для автопечати');
    else showPrinters(savedPrinterOption(), 'Принтеры не найдены');
  } catch (error) {
    console.error('Ошибка получения списка принтеров:', error);
    if (isLatest()) showPrinters(savedPrinterOption(), 'Ошибка получения списка принтеров');
  }
}

function showPrinters(entries: HTMLOptionElement[], note: string): void {
  const list = findControl('printerSelect');
  const value = entries.find(({ selected }) => selected)?.value ?? '';
  list.replaceChildren(new Option('-- Выберите принтер --', ''), ...entries);
  list.value = value;
  setText('printerInfoText', note);
}

export async function refreshPrinters(): Promise<void> {
  showToast('Обновление списка...', 'info');
  // A failed request to the host is handled inside the load, so the health refresh still follows
  // it.
  await loadPrintersList();
  await printerHealthRefresh(true);
}
