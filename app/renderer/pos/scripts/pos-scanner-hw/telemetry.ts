/*
 * Reports scans to telemetry, both as single events and as a repeating summary of the stored day
 * totals. Every event sent here goes through `trackScan`, which adds the register name and the
 * state of the focus keeper. The name arrives asynchronously from the desktop host, so events sent
 * before that carry an empty register. Call `startTelemetry` once per page, because its listener
 * and timers are never removed.
 */
import { trackEvent } from '../../lib/track-event.ts';
import { isFocusKeeperOn, roundToOneDecimal, scannerSettings } from './state.ts';
import { loadStats } from './stats.ts';

const SUMMARY_FIRST_MS = 2 * 60_000;
const SUMMARY_EVERY_MS = 60 * 60_000;

let tapAt = 0;
export const lastTapAt = () => tapAt;

export function trackScan(event: string, details: Record<string, unknown>): void {
  const register = window.posScannerRegister ?? '';
  trackEvent(`pos.scan.${event}`, { register, focus_keeper: isFocusKeeperOn(), ...details });
}

export function startTelemetry(): void {
  const rememberTap = () => {
    tapAt = Date.now();
  };
  // Capturing sees the tap even if an element's own handler stops the event.
  document.addEventListener('pointerdown', rememberTap, { capture: true });
  loadRegisterName().catch(() => {});
  setTimeout(sendScanSummary, SUMMARY_FIRST_MS);
  // Both timers count from the start, so summaries come after 2, 60 and 120 minutes.
  setInterval(sendScanSummary, SUMMARY_EVERY_MS);
}

async function loadRegisterName(): Promise<void> {
  const config = await window.DesktopBridge?.getConfig?.();
  if (config) window.posScannerRegister = String(config.cash_register_name || config.cash_register_id || '');
}

/** Sends the totals of the day, not the changes since the last summary. */
function sendScanSummary(): void {
  const stats = loadStats();
  const total = stats.keyboard + stats.serial;
  if (total === 0) return;
  const heap = (performance as { memory?: { usedJSHeapSize: number } }).memory?.usedJSHeapSize;
  trackScan('summary', {
    mode: scannerSettings.mode || 'trap',
    total,
    native: stats.native,
    trap: stats.trap,
    serial: stats.serial,
    tap_recovered: stats.tap,
    tap_streak_max: stats.tap_streak_max,
    no_focus: stats.no_focus,
    nofocus_rescued: stats.nofocus_rescued,
    repeat_dropped: stats.rep_dropped,
    repeat_ok: stats.rep_ok,
    avg_ms_per_char: stats.ms_n ? roundToOneDecimal(stats.ms_sum / stats.ms_n) : null,
    max_gap_ms: stats.max_gap,
    uptime_min: Math.round(performance.now() / 60_000),
    heap_mb: heap ? Math.round(heap / 1_048_576) : null,
  });
}
