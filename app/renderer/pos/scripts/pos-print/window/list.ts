/*
 * Fills the printer select of the settings window with the printers that the host reports. Each
 * load first shows the saved printer alone, then asks the host, and replaces the select's options
 * with the answer or, if that brings no printers, with the saved one again. Loads can overlap, so
 * a shared tracker lets an outdated one end without touching the select.
 */
import type { Printer } from '../../../../../printing/records.ts';
import { setText } from '../../../lib/dom.ts';
import { latestOnly } from '../../../lib/latest.ts';
import { showToast } from '../../pos-core/index.ts';
import { printerHealthRefresh } from '../health/line.ts';
import { control } from './controls.ts';

const ask = latestOnly();

export async function loadPrintersList(): Promise<void> {
  const isLatest = ask();
  const host = window.DesktopBridge;
  control('printerSelect').disabled = !host?.getPrinters;
  if (!host?.getPrinters) return show([], 'Автопечать работает только в приложении Torvel Cashier');

  // While the system answers, saving and the test print must find the saved name, never an empty one.
  const saved = printerSettings.printer_name ?? '';
  // The mark goes only into the visible text. The option's value stays the plain saved name, and
  // with nothing saved the list is empty.
  const savedAlone = (mark = '') => (saved ? [new Option(saved + mark, saved, false, true)] : []);
  show(savedAlone(' (загружаю список…)'), 'Загружаю список принтеров…');
  const entry = ({ name, displayName, isDefault }: Printer) =>
    new Option(displayName + (isDefault ? ' (по умолчанию)' : ''), name, false, name === saved);
  try {
    const { success, printers } = await host.getPrinters();
    if (!isLatest()) return;
    if (success && printers?.length) show(printers.map(entry), 'Выберите принтер для автопечати');
    else show(savedAlone(), 'Принтеры не найдены');
  } catch (error) {
    console.error('Ошибка получения списка принтеров:', error);
    // The error is logged for an outdated load too, but only the latest one may redraw the select.
    if (isLatest()) show(savedAlone(), 'Ошибка получения списка принтеров');
  }
}

function show(entries: HTMLOptionElement[], note: string): void {
  const list = control('printerSelect');
  // Without a selected entry the value is empty, which selects the placeholder option.
  const value = entries.find(({ selected }) => selected)?.value ?? '';
  list.replaceChildren(new Option('-- Выберите принтер --', ''), ...entries);
  list.value = value;
  setText('printerInfoText', note);
}

export async function refreshPrinters(): Promise<void> {
  showToast('Обновление списка...', 'info');
  await loadPrintersList();
  await printerHealthRefresh(true);
}
