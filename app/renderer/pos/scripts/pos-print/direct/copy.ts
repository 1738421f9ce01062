/** This page's copy of the direct-print settings. A receipt reads only it, and so never waits for the host. */
import type { EscposSettings } from '../../../../../printing/escpos/records.ts';
import { sortedJson } from '../../../../../printing/escpos/sorted-json.ts';
import { isRecord } from '../../../../../records/result.ts';
import { readStoredJson, readStoredText } from '../../../lib/storage.ts';

export const ESCPOS_LS_KEY = 'torvel_escpos_settings';

/** The mark is the fingerprint of the machine's record when the copy last agreed with it. */
export type SettingsCopy = EscposSettings & { _cfgHash?: unknown };

export const escposSupported = (): boolean => Boolean(window.DesktopBridge?.escpos);

export function readStoredCopy(): SettingsCopy {
  const copy = readStoredJson(ESCPOS_LS_KEY);
  return isRecord(copy) ? copy : {};
}

export function escposLoadSettings(): SettingsCopy {
  const copy = readStoredCopy();
  // From a time when every printer was given table 17.
  if (!copy.encoding) delete copy.codepage;
  if (copy.modeChosen !== true) {
    delete copy.enabled;
    delete copy.raster;
  }
  if (!copy.codepages && isFiniteNumber(copy.codepage)) {
    copy.codepages = { [copy.printerName || window.printerSettings?.printer_name || '']: copy.codepage };
    copy.legacyCodepage = true;
  }
  return copy;
}

/** Without the page's own marks. */
export const _escStrip = (settings: SettingsCopy): EscposSettings =>
  Object.fromEntries(Object.entries(settings).filter(([field]) => !field.startsWith('_')));

/** FNV-1a. Unlike a time, it tells of a change whatever the computer's clock does. */
export function _escHash(settings: SettingsCopy): string {
  const text = sortedJson(_escStrip(settings));
  let hash = 2166136261;
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 16777619);
  return `${(hash >>> 0).toString(16)}:${text.length}`;
}

export function writeStoredCopy(copy: SettingsCopy): void {
  try {
    localStorage.setItem(ESCPOS_LS_KEY, JSON.stringify(copy));
  } catch (error) {
    console.warn('Не удалось сохранить настройки прямой печати:', error);
  }
}

/** Only while the copy is still `textBefore`: a newer save is on its way to the record, and must not be undone. */
export function _escWriteLS(data: EscposSettings = {}, textBefore: string | null): void {
  if (readStoredText(ESCPOS_LS_KEY) === textBefore) writeStoredCopy({ ...data, _cfgHash: _escHash(data) });
}

const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value);

export function escposSavedCodepage({ codepages }: EscposSettings, printerName?: string): number | undefined {
  const table = isRecord(codepages) ? codepages[printerName ?? ''] : undefined;
  return isFiniteNumber(table) ? table : undefined;
}

/** Nothing, where the model has to be guessed. */
export function escposCodepageFor(settings: EscposSettings, printerName?: string): number | undefined {
  const sharedTable =
    settings.legacyCodepage && isFiniteNumber(settings.codepage) ? settings.codepage : undefined;
  return escposSavedCodepage(settings, printerName) ?? sharedTable;
}
