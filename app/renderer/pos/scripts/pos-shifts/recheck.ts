/** Asks the server again and again while it has not said whether there is a shift. */
import { isDesktop } from '../../lib/context.ts';
import { closeProgress } from './close-progress.ts';

/**
 * While a server is down, the tills must not all ask it every few seconds. A till in a browser is locked
 * meanwhile, so it may ask more often.
 */
const SHIFT_RECHECK_MS = 30_000;
const SHIFT_RECHECK_MAX_MS = 120_000;
const SHIFT_RECHECK_WEB_MS = 10_000;
const SHIFT_RECHECK_WEB_MAX_MS = 30_000;

let _shiftRecheckTimer: ReturnType<typeof setTimeout> | undefined;
let _shiftRecheckDelay = 0;
let recheckShift = () => {};

/** The check can't be imported here, because the files that it uses import this one. */
export function setShiftRecheck(check: () => void): void {
  recheckShift = check;
}

/** Asks the server again in the background, with longer and longer pauses, until it has answered. */
export function _scheduleShiftRecheck(): void {
  if (_shiftRecheckTimer || closeProgress.stage === 'done') return;
  const [first, longest] = isDesktop()
    ? [SHIFT_RECHECK_MS, SHIFT_RECHECK_MAX_MS]
    : [SHIFT_RECHECK_WEB_MS, SHIFT_RECHECK_WEB_MAX_MS];
  _shiftRecheckDelay = Math.min(_shiftRecheckDelay * 2 || first, longest);
  _shiftRecheckTimer = setTimeout(() => {
    _shiftRecheckTimer = undefined;
    recheckShift();
  }, _shiftRecheckDelay);
}

export function _stopShiftRecheck(): void {
  _shiftRecheckDelay = 0;
  clearTimeout(_shiftRecheckTimer);
  _shiftRecheckTimer = undefined;
}
