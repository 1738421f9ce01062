/** What the shop server says about shifts. An answer that can't be read is no answer. */
import type { CurrentShift } from '../../globals.ts';
import { isRecord } from '../../lib/storage.ts';
import { fetchWholeWithTimeout } from '../pos-core/index.ts';

/** A slow answer must never pass for "no shift", so the page's usual second is not enough. */
export const SHIFT_CHECK_TIMEOUT_MS = 15_000;

export interface RecentClose {
  closed_at?: string;
  minutes_ago?: number | string;
}

export type ShiftAnswer =
  | { says: 'shift'; shift: CurrentShift }
  | { says: 'none'; recentClose?: RecentClose }
  | { says: 'elsewhere'; error?: string }
  /** Not a word about the shift: it may be open or not. */
  | { says: 'nothing'; why: string; signedOut: boolean };

export async function askForShift(timeoutMs = SHIFT_CHECK_TIMEOUT_MS): Promise<ShiftAnswer> {
  try {
    const response = await fetchWholeWithTimeout('/api/shift/current', {}, timeoutMs);
    if (response.status === 409) return { says: 'elsewhere', error: (await readRecord(response)).error };
    if (!response.ok) return silence(`HTTP ${response.status}`, response.status === 401);
    const { shift, recent_close } = await readRecord<{
      shift?: CurrentShift | null;
      recent_close?: RecentClose;
    }>(response);
    if (shift) return { says: 'shift', shift };
    return shift === null ? { says: 'none', recentClose: recent_close } : silence('ответ без ключа shift');
  } catch (error) {
    return silence(messageOf(error));
  }
}

function silence(why: string, signedOut = false): ShiftAnswer {
  return { says: 'nothing', why, signedOut };
}

export interface ShiftOperation {
  type: string;
  comment?: string | null;
  amount: number;
  created_at?: string;
}

/** What was taken out of the drawer and put into it during the shift. */
export async function fetchOperations(): Promise<ShiftOperation[]> {
  const response = await fetchWholeWithTimeout(`/api/shift/${currentShift?.id}?only=operations`);
  return (await readRecord<{ operations: ShiftOperation[] }>(response)).operations ?? [];
}

export function post(path: string, body: object, timeoutMs?: number): Promise<Response> {
  const headers = { 'Content-Type': 'application/json' };
  return fetchWholeWithTimeout(path, { method: 'POST', headers, body: JSON.stringify(body) }, timeoutMs);
}

export type Answer<Fields = object> = Partial<Fields> & { success?: boolean; error?: string };

export async function readRecord<Fields>(response: Response): Promise<Answer<Fields>> {
  const record: unknown = await response.json();
  if (!isRecord(record)) throw new SyntaxError('ответ не читается');
  return record as Answer<Fields>;
}

export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
