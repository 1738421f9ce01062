/**
 * The fiscal operator's shift lasts 24 hours from its first receipt. After that the operator refuses every
 * receipt until the shift is closed. The server knows how much time is left, and the page counts down between
 * two answers.
 */

import { findById } from '../../lib/dom.ts';
import { createLatestTracker } from '../../lib/latest-tracker.ts';
import { askServer } from '../../lib/server.ts';
import { smallIcon } from '../../lib/small-elements.ts';
import { findOrCreateReminder } from './close-reminder.ts';
import { _ofdLeftText } from './duration-texts.ts';
import { renderStaleShiftBadge } from './stale-shift.ts';

const OFD_TIMER_POLL_MS = 300_000;
const OFD_TIMER_TICK_MS = 20_000;
const OFD_TIMER_TIMEOUT_MS = 8000;
const OFD_HOUR_SECONDS = 3600;
const WARN_SECONDS = 10_800;

let _ofdTimer: { expired: boolean; secondsLeft: number; warnSeconds: number; at: number } | null = null;
let _ofdTimerShiftId: number | null = null;
let _ofdTimerLoops = false;
const nextTimerRequest = createLatestTracker();

/** Called whenever `currentShift` is set to a shift, because each shift has its own timer. */
export function syncOfdShiftTimer(): void {
  if (!_ofdTimerLoops) {
    _ofdTimerLoops = true;
    setInterval(refreshOfdShiftTimer, OFD_TIMER_POLL_MS);
    setInterval(renderOfdShiftBadge, OFD_TIMER_TICK_MS);
  }
  const id = currentShift?.id ?? null;
  if (id === _ofdTimerShiftId) return;
  _ofdTimerShiftId = id;
  _ofdTimer = null;
  if (id) refreshOfdShiftTimer();
}

export async function refreshOfdShiftTimer(): Promise<void> {
  if (window.isOfflineMode || !currentShift) {
    _ofdTimer = null;
    renderOfdShiftBadge();
    return;
  }
  const isLatest = nextTimerRequest();
  const {
    ok,
    answer: { timer },
  } = await askServer<{ timer: Record<string, unknown> | null }>('/api/shift/ofd-timer', {
    timeoutMs: OFD_TIMER_TIMEOUT_MS,
  });
  // A failed request says nothing about the fiscal shift, so the badge goes on counting.
  if (!ok || !isLatest()) return;
  _ofdTimer = timer
    ? {
        expired: Boolean(timer.expired),
        secondsLeft: Number(timer.seconds_left) || 0,
        warnSeconds: Number(timer.warn_seconds) || WARN_SECONDS,
        at: Date.now(),
      }
    : null;
  renderOfdShiftBadge();
}

function _ofdSecondsLeft(): number | null {
  if (!_ofdTimer) return null;
  return _ofdTimer.secondsLeft - Math.floor((Date.now() - _ofdTimer.at) / 1000);
}

function _ofdBadgeState(): 'warn' | 'hour' | 'expired' | null {
  const secondsLeft = _ofdSecondsLeft();
  if (!_ofdTimer || secondsLeft === null || !currentShift || window.isOfflineMode) return null;
  if (_ofdTimer.expired || secondsLeft <= 0) return 'expired';
  if (secondsLeft > _ofdTimer.warnSeconds) return null;
  return secondsLeft <= OFD_HOUR_SECONDS ? 'hour' : 'warn';
}

export function renderOfdShiftBadge(): void {
  const state = _ofdBadgeState();
  renderStaleShiftBadge(state !== null);
  if (!state) {
    findById('ofdShiftBadge')?.remove();
    return;
  }
  const reminder = findOrCreateReminder('ofdShiftBadge');
  const expired = state === 'expired';
  const className = `pos-ofd-shift${state === 'warn' ? '' : ` ${state}`}`;
  const text = expired
    ? 'Фискализация недоступна — закройте смену'
    : `Закройте смену — осталось ${_ofdLeftText(_ofdSecondsLeft() ?? 0)}`;
  if (!reminder || (reminder.className === className && reminder.textContent === text)) return;
  reminder.className = className;
  reminder.title = expired
    ? 'Смена в ОФД открыта больше 24 часов — чеки не уходят в налоговую. Закройте смену и откройте новую'
    : 'Смена в ОФД работает не дольше 24 часов. Закройте смену и откройте новую';
  reminder.replaceChildren(smallIcon(expired ? 'triangle-alert' : 'clock'), text);
}
