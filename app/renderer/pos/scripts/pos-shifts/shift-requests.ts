/** Asks the server about shifts. An answer that can't be read counts as no answer. */

import type { CurrentShift } from '../../globals.ts';
import { currentCashier } from '../../lib/context.ts';
import { askServer, replyError } from '../../lib/server.ts';
import { showToast } from '../pos-core/index.ts';
import { addTimeZone } from './server-times.ts';

/** A slow answer must not be taken for "no shift". So this is longer than the usual timeout of one second. */
const SHIFT_CHECK_TIMEOUT_MS = 15_000;
const OPERATIONS_TIMEOUT_MS = 5000;

export interface RecentClose {
  closed_at?: string;
  minutes_ago?: number | string;
}

export type ShiftAnswer =
  | { says: 'shift'; shift: CurrentShift }
  | { says: 'none'; recentClose?: RecentClose }
  | { says: 'elsewhere'; error?: string }
  /** The server has not said whether there is a shift. */
  | { says: 'nothing'; why: string; signedOut: boolean };

export async function askCurrentShift(timeoutMs = SHIFT_CHECK_TIMEOUT_MS): Promise<ShiftAnswer> {
  const reply = await askServer<{ shift: CurrentShift | null; recent_close: RecentClose }>(
    '/api/shift/current',
    { timeoutMs },
  );
  const { shift, recent_close, error } = reply.answer;
  if (reply.status === 409 && !reply.failure) return { says: 'elsewhere', error };
  if (!reply.ok) return unclearShiftAnswer(replyError(reply).message, reply.signedOut);
  if (shift) return { says: 'shift', shift };
  return shift === null
    ? { says: 'none', recentClose: recent_close }
    : unclearShiftAnswer('ответ без ключа shift');
}

/**
 * In a browser, another cashier may have used another tab to sign in. Closing would end that cashier's shift,
 * so it is refused with a notice. After a reload, the page knows this other shift and can close it.
 */
export function refuseOtherCashiersShift(answer: ShiftAnswer): boolean {
  if (answer.says !== 'shift' || answer.shift.id === currentShift?.id) return false;
  const { cashier_id, cashier_name } = answer.shift;
  if (!cashier_id || cashier_id === currentCashier()?.id) return false;
  const ownerName = cashier_name || 'вход в другой вкладке';
  const text = `Открыта смена другого кассира: ${ownerName}. Обновите страницу, чтобы закрыть её. Для своей войдите заново`;
  showToast(text, 'warning', 15_000);
  return true;
}

function unclearShiftAnswer(why: string, signedOut = false): ShiftAnswer {
  return { says: 'nothing', why, signedOut };
}

export interface ShiftOperation {
  type: string;
  comment?: string | null;
  amount: number;
  created_at: string;
}

/** The money that was put into the drawer or taken out of it during the shift. Null without an answer. */
export async function fetchShiftOperations(): Promise<ShiftOperation[] | null> {
  const path = `/api/shift/${currentShift?.id}?only=operations`;
  const reply = await askServer<{ operations: ShiftOperation[] }>(path, { timeoutMs: OPERATIONS_TIMEOUT_MS });
  if (reply.ok && !reply.answer.error) {
    const operations = reply.answer.operations ?? [];
    return operations.map((operation) => ({ ...operation, created_at: addTimeZone(operation.created_at) }));
  }
  console.error('Операции смены не получены:', replyError(reply).message);
  return null;
}
