/**
 * Finds the cashier's shift. A new one is opened only after the server has said plainly that there is none: no
 * answer never means no shift.
 */
import { pause } from '../../../lib/pause.ts';
import type { CurrentShift } from '../../globals.ts';
import { isDesktop } from '../../lib/context.ts';
import { finishLostClose } from './close/close.ts';
import { handover } from './handover.ts';
import { _goCashierLogin } from './leaving.ts';
import { _useLocalShift, _workWithoutServerShift, rememberLocalShift } from './local.ts';
import { _deferLockWhileSelling, lockPOS, unlockPOS } from './lock.ts';
import { autoOpenShift, updateShiftDisplay } from './opening.ts';
import { _askBeforeReopen } from './reopen.ts';
import { askForShift, type ShiftAnswer } from './server.ts';
import { maybeWarnStaleShift } from './stale-shift.ts';

const SHIFT_CHECK_RETRIES = 3;
const SHIFT_CHECK_RETRY_DELAY_MS = 600;
/** Tills must not all ask a server that is down at the same short interval; a locked browser till may. */
const SHIFT_RECHECK_MS = 30_000;
const SHIFT_RECHECK_MAX_MS = 120_000;
const SHIFT_RECHECK_WEB_MS = 10_000;
const SHIFT_RECHECK_WEB_MAX_MS = 30_000;

let _shiftCheckInflight: Promise<void> | null = null;
let _shiftCheckInflightQuiet = false;

/** One check at a time. A quiet one tries once, shows no warnings and never disturbs a sale. */
export async function checkCurrentShift(opts?: { quiet?: boolean }): Promise<void> {
  const quiet = Boolean(opts?.quiet);
  if (_shiftCheckInflight) {
    const running = _shiftCheckInflight;
    if (quiet || !_shiftCheckInflightQuiet) return running;
    // Whoever asks aloud wants a fresh answer.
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
    const answer = await askForShift();
    if (answer.says !== 'nothing') return decide(answer, quiet);
    signedOut ||= answer.signedOut;
    if (quiet || attempt === SHIFT_CHECK_RETRIES) {
      console.warn('Не удалось проверить смену:', answer.why);
      break;
    }
    await pause(SHIFT_CHECK_RETRY_DELAY_MS);
  }
  await _workWithoutServerShift(quiet, signedOut);
}

async function decide(answer: Exclude<ShiftAnswer, { says: 'nothing' }>, quiet: boolean): Promise<void> {
  if (handover.stage === 'done') return;
  if (answer.says === 'shift') takeShift(answer.shift);
  else if (answer.says === 'elsewhere') {
    if (_deferLockWhileSelling(quiet)) return;
    _stopShiftRecheck();
    lockPOS(answer.error || 'У вас уже открыта смена на другой кассе');
    setTimeout(_goCashierLogin, 3000);
  } else if (handover.stage === 'asked') {
    // The close that is under way may have got through: it finds out by itself.
  } else if (handover.stage === 'lost') {
    if (!_deferLockWhileSelling(quiet)) await finishLostClose();
  } else {
    _stopShiftRecheck();
    if (!quiet && answer.recentClose && _askBeforeReopen(answer.recentClose)) return;
    await autoOpenShift(quiet);
  }
}

/** From now on the till sells in this shift of the server. */
export function takeShift(shift: CurrentShift): void {
  if (handover.stage === 'done') return;
  _stopShiftRecheck();
  currentShift = shift;
  rememberLocalShift(shift);
  updateShiftDisplay();
  if (handover.stage !== 'asked') unlockPOS();
  maybeWarnStaleShift(shift);
}

let _shiftRecheckTimer: ReturnType<typeof setTimeout> | undefined;
let _shiftRecheckDelay = 0;

/** Asks again in the background, less and less often, until the server has decided. */
export function _scheduleShiftRecheck(): void {
  if (_shiftRecheckTimer || handover.stage === 'done') return;
  const [first, longest] = isDesktop()
    ? [SHIFT_RECHECK_MS, SHIFT_RECHECK_MAX_MS]
    : [SHIFT_RECHECK_WEB_MS, SHIFT_RECHECK_WEB_MAX_MS];
  _shiftRecheckDelay = Math.min(_shiftRecheckDelay * 2 || first, longest);
  _shiftRecheckTimer = setTimeout(() => {
    _shiftRecheckTimer = undefined;
    checkCurrentShift({ quiet: true });
  }, _shiftRecheckDelay);
}

export function _stopShiftRecheck(): void {
  _shiftRecheckDelay = 0;
  clearTimeout(_shiftRecheckTimer);
  _shiftRecheckTimer = undefined;
}
