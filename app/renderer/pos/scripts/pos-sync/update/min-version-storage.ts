/** Stores the minimum version that the server wants, and how often the cashier has postponed the update. */
import { readStoredText, writeStoredText } from '../../../lib/storage.ts';

const MIN_VERSION_STORAGE_KEY = 'posMinCashierVersion';
export const MIN_VERSION_DEFER_KEY = 'posMinVerDeferrals';
export const MIN_VERSION_MAX_DEFERS = 3;

/**
 * Empty if there is no minimum. An empty value is stored, too, because the server
 * removes a minimum in this way.
 */
export function getMinCashierVersion(): string {
  if (typeof POS_MIN_CASHIER_VERSION !== 'string')
    return (readStoredText(MIN_VERSION_STORAGE_KEY) ?? '').trim();
  writeStoredText(MIN_VERSION_STORAGE_KEY, POS_MIN_CASHIER_VERSION);
  return POS_MIN_CASHIER_VERSION.trim();
}

/**
 * Above 0 if `a` is newer, below 0 if `b` is newer. "4-beta" counts as 4, so that a test version is not told
 * to update. The host's `compareVersions` counts it as 0.
 */
export function comparePosVersions(a: string, b: string): number {
  const versionNumbers = (text: string) => text.split('.').map((part) => Number(/^\d+/.exec(part)?.[0] ?? 0));
  const [first, second] = [versionNumbers(a), versionNumbers(b)];
  for (let at = 0; at < Math.max(first.length, second.length); at++) {
    const difference = (first[at] ?? 0) - (second[at] ?? 0);
    if (difference) return difference;
  }
  return 0;
}

export function _minVerDefers(): number {
  return Number(readStoredText(MIN_VERSION_DEFER_KEY)) || 0;
}

export function _minVerLocked(): boolean {
  return window._posBelowMinVersion === true && _minVerDefers() >= MIN_VERSION_MAX_DEFERS;
}
