/**
 * Finds the cashier's shift. A new shift is opened only after the server has said clearly that there is none.
 * If the server does not answer, there may still be one.
 */
import { pause } from '../../../lib/pause.ts';
import { showToast } from '../pos-core/index.ts';
import { finishCloseWithoutSummary } from './close/finish-close.ts';
import { closeProgress } from './close-progress.ts';
import { _goCashierLogin } from './leave-pos.ts';
import { _useLocalShift, _workWithoutServerShift } from './local-shift.ts';
import { _deferLockWhileSelling, lockPOS } from './lock.ts';
import { autoOpenShift, useServerShift } from './open-shift.ts';
import { _stopShiftRecheck } from './recheck.ts';
import { _askBeforeReopen } from './reopen.ts';
import { askCurrentShift, type ShiftAnswer } from './shift-requests.ts';

const SHIFT_CHECK_RETRIES = 3;
const SHIFT_CHECK_RETRY_DELAY_MS = 600;
const RENEW_TIMEOUT_MS = 5000;

let _shiftCheckInflight: Promise<void> | null = null;
let _shiftCheckInflightQuiet = false;

/** Only one check runs at a time. A quiet check asks once, shows no warnings and never disturbs a sale. */
export async function checkCurrentShift(opts?: { quiet?: boolean }): Promise<void> {
  const quiet = Boolean(opts?.quiet);
  if (_shiftCheckInflight) {
    const running = _shiftCheckInflight;
    if (quiet || !_shiftCheckInflightQuiet) return running;
    // A normal check must show its own result, so it starts after the quiet one.
    await running;
    return checkCurrentShift(opts);
  }
  _shiftCheckInflightQuiet = quiet;
  _shiftCheckInflight = _checkCurrentShift(quiet)
    .catch((error) => console.error('Проверка смены:', error))
    .finally(() => {
      _shiftCheckInflight = null;
    });
  return _shiftCheckInflight;
}

async function _checkCurrentShift(quiet: boolean): Promise<void> {
  if (window.isOfflineMode) {
    await window.offlineUserReady;
    return _useLocalShift();
  }
  let signedOut = false;
  for (let attempt = 1; ; attempt++) {
    const answer = await askCurrentShift();
    if (answer.says !== 'nothing') return applyShiftAnswer(answer, quiet);
    signedOut ||= answer.signedOut;
    if (quiet || attempt === SHIFT_CHECK_RETRIES) {
      console.warn('Не удалось проверить смену:', answer.why);
      break;
    }
    await pause(SHIFT_CHECK_RETRY_DELAY_MS);
  }
  await _workWithoutServerShift(quiet, signedOut);
}

async function applyShiftAnswer(
  answer: Exclude<ShiftAnswer, { says: 'nothing' }>,
  quiet: boolean,
): Promise<void> {
  if (closeProgress.stage === 'done') return;
  if (answer.says === 'shift') useServerShift(answer.shift);
  else if (answer.says === 'elsewhere') {
    if (_deferLockWhileSelling(quiet)) return;
    _stopShiftRecheck();
    lockPOS(answer.error || 'У вас уже открыта смена на другой кассе');
    setTimeout(_goCashierLogin, 3000);
  } else if (closeProgress.stage === 'asked') {
    // The request to close the shift is on its way. `close-shift.ts` itself finds out whether it succeeds.
  } else if (closeProgress.stage === 'lost') {
    if (!_deferLockWhileSelling(quiet)) await finishCloseWithoutSummary();
  } else {
    _stopShiftRecheck();
    if (!quiet && answer.recentClose && _askBeforeReopen(answer.recentClose)) return;
    await autoOpenShift(quiet);
  }
}

/**
 * Call this when the server has refused a sale, a refund or a similar request, and before a terminal returns
 * money: somebody may have closed the shift in the office. Then the next shift opens without a question,
 * because a customer is waiting. Returns false, after a notice, if no shift is open here.
 */
export async function replaceClosedShift(nextStepText = ''): Promise<boolean> {
  const { says } = await askCurrentShift(RENEW_TIMEOUT_MS);
  if (says === 'shift' || says === 'nothing') return true;
  const closedShift = currentShift;
  // An earlier try to close the shift has failed or got no answer. But now the cashier goes on working.
  if (closeProgress.stage === 'lost') closeProgress.stage = 'none';
  // While the cashier closes the shift here, no new one opens by itself.
  if (closeProgress.stage === 'none') await checkCurrentShift({ quiet: true });
  const isNew = currentShift !== closedShift;
  const text = isNew
    ? `Прежняя смена закрыта, касса открыла новую. ${nextStepText}`
    : 'На этой кассе у вас нет открытой смены. Перезайдите: Доп. функции, Выход';
  showToast(text, 'warning', 8000);
  return isNew;
}
