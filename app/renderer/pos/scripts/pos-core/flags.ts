import { isRecord } from '../../../../records/result.ts';
import type { PosFlags } from '../../globals.ts';
import { readStoredJson, writeStoredJson } from '../../lib/storage.ts';

const KEY = 'posFlags';

// The flags that the server sent last are stored, so they also count after a reload.
const storedFlags = readStoredJson<PosFlags>(KEY);
const documentFlags = typeof POS_FLAGS === 'undefined' ? undefined : POS_FLAGS;
window.POS_FLAGS = isRecord(storedFlags) ? storedFlags : (documentFlags ?? {});

/** True if a newer behaviour of the page is on. It is on unless the server has switched it off. */
export function posFlag(name: string): boolean {
  const value = window.POS_FLAGS?.[name];
  return !(value === false || value === 0 || value === 'false' || value === '0');
}

/** Replaces all flags by those of the server. A behaviour whose flag is missing is on again. */
export function posApplyFlags(flags: unknown): void {
  if (!isRecord(flags)) return;
  window.POS_FLAGS = flags;
  writeStoredJson(KEY, flags);
  try {
    window.escposSyncFlags?.();
  } catch {
    // The flags are set already. An error in the print settings must not disturb the caller.
  }
}
