import { isRecord } from '../records/result.ts';
import type { PrintSettings } from './records.ts';

const PRINT_KEYS = ['printer_name', 'paper_width', 'auto_print', 'left_padding', 'right_padding'] as const;

type PrintKey = (typeof PRINT_KEYS)[number];

function readPadding(value: unknown): number | undefined {
  const millimetres = value === null ? Number.NaN : Number(value);
  return Number.isFinite(millimetres) ? Math.min(30, Math.max(0, Math.round(millimetres))) : undefined;
}

/** Converts the new value of each setting. The result is undefined if the value is not valid. */
const valueReaders: { [Name in PrintKey]: (value: unknown) => PrintSettings[Name] } = {
  printer_name: (value) => (typeof value === 'string' ? value.trim().slice(0, 120) : undefined),
  paper_width: (value) => [58, 80].find((width) => width === Number.parseInt(String(value), 10)),
  auto_print: (value) => (typeof value === 'boolean' ? value : undefined),
  left_padding: readPadding,
  right_padding: readPadding,
};

export function toPrintSettings(stored: unknown): PrintSettings | null {
  return isRecord(stored) ? stored : null;
}

/**
 * Returns the settings after a save. Where a new value is not valid, the stored value stays. Stored
 * settings of other versions stay too.
 */
export function mergePrintSettings(stored: unknown, patch: unknown, now = new Date()): PrintSettings {
  const merged = { ...toPrintSettings(stored) };
  if (!isRecord(patch)) return merged;
  for (const key of PRINT_KEYS) {
    const value = valueReaders[key](patch[key]);
    if (value !== undefined) Object.assign(merged, { [key]: value });
  }
  if (patch.adopted && !merged.adopted_at) merged.adopted_at = now.toISOString();
  return merged;
}
