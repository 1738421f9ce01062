/**
 * Five values belong to this till: the printer, the paper width, automatic printing and the two paddings. A
 * choice on one till must never change the others. The till copies all five from the shop's settings once,
 * and then keeps its own.
 */
import type { PrintSettings } from '../../../../../printing/records.ts';
import { isRecord } from '../../../../../records/result.ts';
import { findById } from '../../../lib/dom.ts';
import { _resolvePaperWidth } from '../../../lib/papers.ts';
import { readStoredJson } from '../../../lib/storage.ts';

const STORAGE_KEY = 'torvel_print_settings';
/** `escposAutoRaster` looks at the printer's name after this delay, when the page is less busy. */
const AUTO_RASTER_DELAY_MS = 1500;

/**
 * Whether the server's printer settings and receipt settings have arrived. The till copies the shop's values
 * only when it has both.
 */
export const _printSrvLoaded = { printer: false, receipt: false };

let _printLocal: PrintSettings | null = null;
let _printLocalReady: Promise<void> | undefined;
let _printAdopting = false;

/**
 * Where the till's print settings are kept: in the host, in the browser's storage, or with an older host on
 * the server.
 */
export function _printLocalMode(): 'desktop' | 'browser' | 'legacy' {
  if (!window.DesktopBridge) return 'browser';
  return window.DesktopBridge.print?.getConfig ? 'desktop' : 'legacy';
}

/**
 * Reads the till's print settings only once. A second read could end after a save, and bring the old values
 * back.
 */
function _printLocalLoad(): Promise<void> {
  _printLocalReady ??= readStoredRecord().then(
    (record) => {
      if (isRecord(record)) _printLocal = record;
    },
    (error) => console.warn('Локальные настройки печати не применены:', error),
  );
  return _printLocalReady;
}

async function readStoredRecord(): Promise<unknown> {
  return _printLocalMode() === 'browser'
    ? readStoredJson(STORAGE_KEY)
    : window.DesktopBridge?.print?.getConfig?.();
}

/** If the settings can't be stored, they are used until the page is loaded again. */
export async function _printLocalSave(patch: PrintSettings): Promise<void> {
  if (_printLocalMode() === 'legacy') return;
  await _printLocalLoad();
  const shopValues = _printLocal?.adopted_at ? {} : currentPrintValues();
  const record = { ...shopValues, ..._printLocal, ...patch };
  record.adopted_at ||= new Date().toISOString();
  _printLocal = record;
  try {
    if (_printLocalMode() === 'browser') return localStorage.setItem(STORAGE_KEY, JSON.stringify(record));
    // The host corrects the values before it stores them, so use its answer.
    const answer = await window.DesktopBridge!.print!.saveConfig!({ ...record, adopted: true });
    if (isRecord(answer) && _printLocal === record) _printLocal = answer;
  } catch (error) {
    console.warn('Локальные настройки печати не сохранились:', error);
  }
}

function currentPrintValues(): PrintSettings {
  return {
    printer_name: printerSettings.printer_name || '',
    paper_width: _resolvePaperWidth(),
    auto_print: Boolean(printerSettings.auto_print),
    left_padding: Number(receiptSettings.left_padding ?? 0),
    right_padding: Number(receiptSettings.right_padding ?? 2),
  };
}

export function _printApplyLocal(): void {
  if (!_printLocal?.adopted_at) return;
  applyPrintValues(_printLocal);
  if (window.escposAutoRaster) setTimeout(() => window.escposAutoRaster?.(), AUTO_RASTER_DELAY_MS);
}

/**
 * Copies the till's print settings into the settings that this page uses. Missing and invalid values are
 * skipped.
 */
export function applyPrintValues(values: PrintSettings): void {
  if (values.printer_name != null) printerSettings.printer_name = String(values.printer_name);
  const width = Number.parseInt(String(values.paper_width), 10);
  if (width === 58 || width === 80) {
    printerSettings.paper_width = width;
    receiptSettings.paper_width = width;
  }
  if (typeof values.auto_print === 'boolean') printerSettings.auto_print = values.auto_print;
  for (const side of ['left_padding', 'right_padding'] as const) {
    if (values[side] != null && Number.isFinite(Number(values[side])))
      receiptSettings[side] = Number(values[side]);
  }
  updateAutoPrintToggle();
}

/**
 * Applies the till's own print settings. A till without any first copies the shop's settings, but only if the
 * server has sent both parts of them.
 */
export async function _printAdoptIfNeeded(): Promise<void> {
  await _printLocalLoad();
  if (!_printLocal?.adopted_at && _printSrvLoaded.printer && _printSrvLoaded.receipt && !_printAdopting) {
    _printAdopting = true;
    await _printLocalSave({});
    _printAdopting = false;
  }
  _printApplyLocal();
}

export function updateAutoPrintToggle(): void {
  const isOn = Boolean(printerSettings.auto_print);
  findById('autoPrintToggle')?.classList.toggle('active', isOn);
  findById('autoPrintToggle')?.setAttribute('aria-pressed', String(isOn));
}
