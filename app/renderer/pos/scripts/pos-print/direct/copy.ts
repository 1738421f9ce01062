/**
 * This page's copy of the settings for direct printing. Printing reads only the copy, so it
 * never waits for the host.
 */
import type { EscposSettings } from '../../../../../printing/escpos/records.ts';
import { sortedJson } from '../../../../../printing/escpos/sorted-json.ts';
import { isRecord } from '../../../../../records/result.ts';
import { readStoredJson, readStoredText } from '../../../lib/storage.ts';

export const ESCPOS_LS_KEY = 'torvel_escpos_settings';

/** `_cfgHash` is the hash of the host's settings at the time when the copy last agreed with them. */
export type SettingsCopy = EscposSettings & { _cfgHash?: unknown };

export const escposSupported = (): boolean => Boolean(window.DesktopBridge?.escpos);

export function readStoredCopy(): SettingsCopy {
  const copy = readStoredJson(ESCPOS_LS_KEY);
  return isRecord(copy) ? copy : {};
}

export function escposLoadSettings(): SettingsCopy {
  const copy = readStoredCopy();
  // A copy without an encoding is from an old version, which saved character table 17 for every printer.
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

/** Removes the fields that only this page uses. Their names begin with "_". */
export const _escStrip = (settings: SettingsCopy): EscposSettings =>
  Object.fromEntries(Object.entries(settings).filter(([field]) => !field.startsWith('_')));

/** An FNV-1a hash. Unlike a time stamp, it shows a change even if the computer's clock is wrong. */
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

/**
 * Replaces the copy only if it is still `textBefore`. Otherwise somebody has saved newer settings, which are
 * on their way to the host and must not be lost.
 */
export function _escWriteLS(data: EscposSettings = {}, textBefore: string | null): void {
  if (readStoredText(ESCPOS_LS_KEY) === textBefore) writeStoredCopy({ ...data, _cfgHash: _escHash(data) });
}

const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value);

export function escposSavedCodepage({ codepages }: EscposSettings, printerName?: string): number | undefined {
  const table = isRecord(codepages) ? codepages[printerName ?? ''] : undefined;
  return isFiniteNumber(table) ? table : undefined;
}

/** Returns undefined if no character table was saved. Then the caller guesses it from the printer's name. */
export function escposCodepageFor(settings: EscposSettings, printerName?: string): number | undefined {
  const sharedTable =
    settings.legacyCodepage && isFiniteNumber(settings.codepage) ? settings.codepage : undefined;
  return escposSavedCodepage(settings, printerName) ?? sharedTable;
}
