import { isRecord } from '../../../../records/result.ts';
import type { PosFlags } from '../../globals.ts';
import { readStoredJson, writeStoredJson } from '../../lib/storage.ts';

const KEY = 'posFlags';

// The last map that the server sent outlives a reload, so what it switched off stays off.
const storedFlags = readStoredJson<PosFlags>(KEY);
const documentFlags = typeof POS_FLAGS === 'undefined' ? undefined : POS_FLAGS;
window.POS_FLAGS = isRecord(storedFlags) ? storedFlags : (documentFlags ?? {});

/** Whether a newer behaviour of the page is on: it is, unless the server switched it off. */
export function posFlag(name: string): boolean {
  const value = window.POS_FLAGS?.[name];
  return !(value === false || value === 0 || value === 'false' || value === '0');
}

/** Takes the server's whole map; a name that it no longer holds is on again. */
export function posApplyFlags(flags: unknown): void {
  if (!isRecord(flags)) return;
  window.POS_FLAGS = flags;
  writeStoredJson(KEY, flags);
  try {
    window.escposSyncFlags?.();
  } catch {
    // Printing settings never disturb the switches.
  }
}
