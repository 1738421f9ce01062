/** While the server has not decided about the shift, it is asked again by itself. */
import { isDesktop } from '../../lib/context.ts';
import { closeProgress } from './close-progress.ts';

/** Tills must not all ask a server that is down at the same short interval; a locked browser till may. */
const SHIFT_RECHECK_MS = 30_000;
const SHIFT_RECHECK_MAX_MS = 120_000;
const SHIFT_RECHECK_WEB_MS = 10_000;
const SHIFT_RECHECK_WEB_MAX_MS = 30_000;

let _shiftRecheckTimer: ReturnType<typeof setTimeout> | undefined;
let _shiftRecheckDelay = 0;
let recheckShift = () => {};

/** Much of what a check leads to asks for the next one, so the check is handed in from outside. */
export function setShiftRecheck(check: () => void): void {
  recheckShift = check;
}

/** Asks again in the background, less and less often, until the server has decided. */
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
