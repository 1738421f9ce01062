/**
 * Counts today's scans on this page. Only one day is kept: the first scan of the next day starts from zero.
 */
import { localDay } from '../../lib/format.ts';
import { readStoredJson, writeStoredJson } from '../../lib/storage.ts';

const STATS_KEY = 'torvel_scanner_stats';

const emptyStats = {
  keyboard: 0,
  serial: 0,
  last_at: null as number | null,
  last_code: null as string | null,
  /** Scans that were typed directly into the search field. */
  native: 0,
  /** Scans that were typed elsewhere on the page, where `pos-keys` has collected them. */
  trap: 0,
  /**
   * Scans soon after a touch on the screen, with no scan for a long time before. Perhaps the scanner did not
   * work until that touch.
   */
  tap: 0,
  tap_streak_max: 0,
  no_focus: 0,
  nofocus_rescued: 0,
  rep_dropped: 0,
  rep_ok: 0,
  ms_sum: 0,
  ms_n: 0,
  max_gap: 0,
};

export type ScanDayStats = typeof emptyStats & { date: string };

const today = () => localDay(new Date());

export function loadStats(): ScanDayStats {
  const date = today();
  const stored = readStoredJson<Partial<ScanDayStats>>(STATS_KEY);
  return { ...emptyStats, ...(stored?.date === date && stored), date };
}

export function changeStats(change: (stats: ScanDayStats) => void): void {
  const stats = loadStats();
  change(stats);
  writeStoredJson(STATS_KEY, stats);
}

export function agoText(time: number | null): string {
  if (!time) return 'сканов ещё не было';
  const seconds = Math.max(0, Math.round((Date.now() - time) / 1000));
  if (seconds < 60) return `${seconds} сек назад`;
  const minutes = Math.round(seconds / 60);
  return minutes < 60 ? `${minutes} мин назад` : `${Math.round(minutes / 60)} ч назад`;
}

export function scanCountsText({ keyboard, serial }: ScanDayStats): string {
  return `${keyboard + serial} (клавиатура ${keyboard}, COM ${serial})`;
}
