import type { DatabaseSync } from 'node:sqlite';
import type { Settings } from './settings.ts';

const day = 24 * 3600;

export function ofdEnabled(settings: Settings): boolean {
  return (
    (settings.ofd_provider === 'webkassa' && settings.webkassa_enabled) ||
    (settings.ofd_provider === 'rekassa' && settings.rekassa_enabled)
  );
}

/** The operator's shift lives a day from its first fiscal receipt; later ones it refuses until the Z-report. */
export function fiscalShift(
  db: DatabaseSync,
  shiftId: number,
): { expired: boolean; seconds_left: number } | null {
  const first = db
    .prepare('SELECT min(created_at) AS at FROM sales WHERE shift_id = ? AND fiscal_number IS NOT NULL')
    .get(shiftId)?.at as string | null;
  if (!first) return null;
  const seconds_left = Math.max(0, day - Math.floor((Date.now() - Date.parse(first)) / 1000));
  return { expired: seconds_left === 0, seconds_left };
}
