/**
 * Counts the scans of the keyboard and of the serial port. Support gets reports about two signs of lost
 * scans: `no_focus` and `recovered_by_tap`.
 */
import { isWindowOpen } from '../../lib/windows.ts';
import { changeStats, type ScanDayStats } from './stats.ts';
import { renderStatus } from './status.ts';
import { lastTapAt, trackScan } from './telemetry.ts';

const TAP_WINDOW_MS = 4000;
const SILENCE_MS = 20_000;
const STREAK_TO_REPORT = 3;

let tapStreak = 0;

export function posScannerHwNote(value: string, source: string): void {
  changeStats((stats) => {
    stats[source.startsWith('serial') ? 'serial' : 'keyboard'] += 1;
    if (source === 'keyboard-native') stats.native += 1;
    else if (source.startsWith('keyboard+')) stats.trap += 1;
    if (source === 'keyboard+nofocus') {
      stats.no_focus += 1;
      stats.nofocus_rescued += 1;
      trackScan('no_focus', { len: value.length, rescued: true });
    }
    countTapRecovery(stats, source);
    stats.last_at = Date.now();
    // In the window for administrators, the code of a badge is a PIN, and a PIN is never stored.
    stats.last_code = isWindowOpen('adminAuthModal') ? null : value.slice(0, 60);
  });
  renderStatus();
}

function countTapRecovery(stats: ScanDayStats, source: string): void {
  const now = Date.now();
  const silence = now - (stats.last_at ?? now);
  if (silence < SILENCE_MS) tapStreak = 0;
  if (silence <= SILENCE_MS || now - lastTapAt() >= TAP_WINDOW_MS) return;
  tapStreak += 1;
  stats.tap += 1;
  stats.tap_streak_max = Math.max(stats.tap_streak_max, tapStreak);
  if (tapStreak % STREAK_TO_REPORT === 0) {
    trackScan('recovered_by_tap', { streak: tapStreak, silence_sec: Math.round(silence / 1000), source });
  }
}

export function posScanNoteRepeat(dropped: boolean): void {
  changeStats((stats) => {
    stats[dropped ? 'rep_dropped' : 'rep_ok'] += 1;
  });
}

/**
 * Notes the speed of a typed scan. `posScannerHwNote` counts it, but not in the scanner window, because a
 * scan there sells nothing.
 */
export function recordScanQuality(perChar: number, maxGap: number, hadFocus: boolean): void {
  changeStats((stats) => {
    stats.ms_sum += perChar;
    if (perChar) stats.ms_n += 1;
    stats.max_gap = Math.max(stats.max_gap, Math.round(maxGap));
    if (!hadFocus) stats.no_focus += 1;
  });
  if (!hadFocus) trackScan('no_focus', { len: 0 });
}
