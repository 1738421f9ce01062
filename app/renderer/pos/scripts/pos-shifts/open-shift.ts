/** Opens the cashier's shift on the server, or uses the shift that is already open there. */

import { pause } from '../../../lib/pause.ts';
import type { CurrentShift } from '../../globals.ts';
import { findById } from '../../lib/dom.ts';
import { fieldAmountText } from '../../lib/fields.ts';
import { dropFocus } from '../../lib/focus.ts';
import { type Answer, askServer, type Reply, replyError } from '../../lib/server.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';
import { closeProgress } from './close-progress.ts';
import { _goCashierLogin } from './leave-pos.ts';
import { _workWithoutServerShift, rememberLocalShift } from './local-shift.ts';
import { _deferLockWhileSelling, lockPOS, unlockPOS } from './lock.ts';
import { _stopShiftRecheck } from './recheck.ts';
import { addTimeZone, learnTimeZone } from './server-times.ts';
import { updateShiftDisplay } from './shift-display.ts';
import { askCurrentShift } from './shift-requests.ts';
import { maybeWarnStaleShift } from './stale-shift.ts';

const MAX_RETRIES = 3;
const RETRY_DELAY_MS = 500;
const SHIFT_TIMEOUT_MS = 3000;

interface OpenShiftAnswer {
  shift: CurrentShift;
  code: string;
}

/**
 * Called when the server has said that there is no shift. An attempt without an answer may still have opened
 * one. Then the answer to the next attempt says so, or a later check finds it.
 */
export async function autoOpenShift(quiet = false): Promise<void> {
  for (let attempt = 1; attempt <= MAX_RETRIES; attempt++) {
    if (attempt > 1) await pause(RETRY_DELAY_MS);
    if (closeProgress.stage === 'done') return;
    const reply = await requestShiftOpening(0, SHIFT_TIMEOUT_MS);
    const { status, answer, failure, signedOut } = reply;
    if (signedOut) return _workWithoutServerShift(quiet, true);
    // A server with an error of its own has not refused anything, so try again.
    if (!failure && status < 500) {
      if (answer.shift) return useServerShift(answer.shift);
      if (!answer.success) return handleRefusedOpening(answer, quiet);
    }
    console.warn(`Открытие смены, попытка ${attempt} из ${MAX_RETRIES}:`, replyError(reply).message);
  }
  console.error('Все попытки открытия смены исчерпаны');
  await _workWithoutServerShift(quiet, false);
}

function requestShiftOpening(opening_cash: number, timeoutMs?: number): Promise<Reply<OpenShiftAnswer>> {
  return askServer('/api/shift/open', { body: { opening_cash }, timeoutMs });
}

async function handleRefusedOpening(answer: Answer<OpenShiftAnswer>, quiet: boolean): Promise<void> {
  const isAlreadyOpen = _isShiftAlreadyOpenError(answer);
  const adopted = isAlreadyOpen && (await adoptExistingShift());
  if (adopted) {
    showToast('Смена уже открыта — продолжаем работу');
    return;
  }
  // The server has not said whose shift is open. It may be this cashier's own.
  if (adopted === null) return _workWithoutServerShift(quiet, false);
  if (_deferLockWhileSelling(quiet)) return;
  const text = answer.error || 'Не удалось открыть смену';
  showToast(text, 'error');
  lockPOS(text);
  // The shift of another cashier is open on this register.
  if (isAlreadyOpen) setTimeout(_goCashierLogin, 3000);
}

function _isShiftAlreadyOpenError(data: { code?: string; error?: string } | null | undefined): boolean {
  return data?.code === 'SHIFT_ALREADY_OPEN' || /уже\s+(есть\s+)?откры/i.test(data?.error ?? '');
}

/**
 * Uses the shift that this cashier already has on the server. Returns false if the cashier has none on this
 * register, and null if the server gave no clear answer.
 */
async function adoptExistingShift(): Promise<boolean | null> {
  const answer = await askCurrentShift();
  if (answer.says === 'shift') useServerShift(answer.shift);
  if (answer.says === 'nothing') console.warn('Открытая смена не получена:', answer.why);
  return answer.says === 'nothing' ? null : answer.says === 'shift';
}

/** From now on the till sells in this shift of the server. */
export function useServerShift(sentShift: CurrentShift): void {
  if (closeProgress.stage === 'done') return;
  _stopShiftRecheck();
  learnTimeZone(sentShift);
  const shift = { ...sentShift, opened_at: addTimeZone(sentShift.opened_at) };
  currentShift = shift;
  rememberLocalShift(shift);
  updateShiftDisplay();
  if (closeProgress.stage !== 'asked') unlockPOS();
  maybeWarnStaleShift(shift);
}

// Opening a shift by hand, on pages that have the window for it.

export function showOpenShiftModal(): void {
  const field = findById<HTMLInputElement>('openingCashInput');
  if (field) field.value = '0';
  setWindowOpen('openShiftModal');
}

export function closeOpenShiftModal(): void {
  dropFocus();
  setWindowOpen('openShiftModal', false);
}

export async function openShift(): Promise<void> {
  const typed = fieldAmountText('openingCashInput');
  const { answer, failure } = await requestShiftOpening(Number.parseFloat(typed) || 0);
  if (failure) showToast('Ошибка сервера', 'error');
  else if (answer.success && answer.shift) {
    closeOpenShiftModal();
    useServerShift(answer.shift);
    showToast('Смена открыта');
  } else showToast(answer.error || 'Ошибка открытия смены', 'error');
}
