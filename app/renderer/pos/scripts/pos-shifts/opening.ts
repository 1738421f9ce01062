/** Opens the cashier's shift on the server, or takes the one that stands open there already. */
import { make } from '../../../lib/elements.ts';
import { pause } from '../../../lib/pause.ts';
import type { CurrentShift } from '../../globals.ts';
import { find } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { formatTime } from '../../lib/format.ts';
import { showWindow } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';
import { takeShift } from './check.ts';
import { renderOfdShiftBadge, syncOfdShiftTimer } from './fiscal-timer.ts';
import { handover } from './handover.ts';
import { _goCashierLogin } from './leaving.ts';
import { _workWithoutServerShift } from './local.ts';
import { _deferLockWhileSelling, lockPOS } from './lock.ts';
import { type Answer, askForShift, messageOf, post, readRecord } from './server.ts';

const MAX_RETRIES = 3;
const RETRY_DELAY_MS = 500;
const SHIFT_TIMEOUT_MS = 3000;

type OpenAnswer = Answer<{ shift: CurrentShift; code: string }>;

/**
 * Called when the server has said that there is no shift. An attempt without an answer may have opened one all
 * the same: the next one then hears of it, or a later check finds it.
 */
export async function autoOpenShift(quiet = false): Promise<void> {
  for (let attempt = 1; attempt <= MAX_RETRIES; attempt++) {
    if (attempt > 1) await pause(RETRY_DELAY_MS);
    if (handover.stage === 'done') return;
    let answer: OpenAnswer | 'signed out';
    try {
      answer = await sendOpening();
    } catch (error) {
      console.warn(`Открытие смены, попытка ${attempt} из ${MAX_RETRIES}:`, messageOf(error));
      continue;
    }
    if (answer === 'signed out') return _workWithoutServerShift(quiet, true);
    return answer.shift ? takeShift(answer.shift) : refused(answer, quiet);
  }
  console.error('Все попытки открытия смены исчерпаны');
  await _workWithoutServerShift(quiet, false);
}

async function sendOpening(): Promise<OpenAnswer | 'signed out'> {
  const response = await post('/api/shift/open', { opening_cash: 0 }, SHIFT_TIMEOUT_MS);
  if (response.status === 401) return 'signed out';
  // A server in trouble has refused nothing.
  if (response.status >= 500) throw new Error(`HTTP ${response.status}`);
  const answer: OpenAnswer = await readRecord(response);
  if (answer.success && !answer.shift) throw new Error('ответ без смены');
  return answer;
}

async function refused(answer: OpenAnswer, quiet: boolean): Promise<void> {
  const isOpen = _isShiftAlreadyOpenError(answer);
  const adopted = isOpen && (await adoptExistingShift());
  if (adopted) {
    showToast('Смена уже открыта — продолжаем работу');
    return;
  }
  // Whose shift it is, the server has not said: it may well be this cashier's own.
  if (adopted === null) return _workWithoutServerShift(quiet, false);
  if (_deferLockWhileSelling(quiet)) return;
  const text = answer.error || 'Не удалось открыть смену';
  showToast(text, 'error');
  lockPOS(text);
  // Somebody else's shift is open on this register.
  if (isOpen) setTimeout(_goCashierLogin, 3000);
}

export function _isShiftAlreadyOpenError(
  data: { code?: string; error?: string } | null | undefined,
): boolean {
  return data?.code === 'SHIFT_ALREADY_OPEN' || /уже\s+(есть\s+)?откры/i.test(data?.error ?? '');
}

/** Null when the server has not answered. */
export async function adoptExistingShift(): Promise<boolean | null> {
  const answer = await askForShift();
  if (answer.says === 'shift') takeShift(answer.shift);
  if (answer.says === 'nothing') console.warn('Открытая смена не получена:', answer.why);
  return answer.says === 'nothing' ? null : answer.says === 'shift';
}

/** Follows every change of the shift. */
export function updateShiftDisplay(): void {
  if (currentShift) {
    find('shiftInfo')?.replaceChildren('Смена открыта ', make('b', {}, formatTime(currentShift.opened_at)));
  }
  syncOfdShiftTimer();
  renderOfdShiftBadge();
}

// The opening by hand, on pages whose markup has its window.

export function showOpenShiftModal(): void {
  const field = find<HTMLInputElement>('openingCashInput');
  if (field) field.value = '0';
  showWindow('openShiftModal');
}

export function closeOpenShiftModal(): void {
  dropFocus();
  showWindow('openShiftModal', false);
}

export async function openShift(): Promise<void> {
  const typed = find<HTMLInputElement>('openingCashInput')?.value.replace(/\s/g, '') ?? '';
  try {
    const answer: OpenAnswer = await readRecord(
      await post('/api/shift/open', { opening_cash: Number.parseFloat(typed) || 0 }),
    );
    if (answer.success && answer.shift) {
      closeOpenShiftModal();
      takeShift(answer.shift);
      showToast('Смена открыта');
    } else showToast(answer.error || 'Ошибка открытия смены', 'error');
  } catch {
    showToast('Ошибка сервера', 'error');
  }
}
