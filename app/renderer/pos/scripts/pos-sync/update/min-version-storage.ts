/** The least version that the shop's server wants, and how often the cashier has put it off. */
import { readStoredText, writeStoredText } from '../../../lib/storage.ts';

const MIN_VERSION_STORAGE_KEY = 'posMinCashierVersion';
export const MIN_VERSION_DEFER_KEY = 'posMinVerDeferrals';
export const MIN_VERSION_MAX_DEFERS = 3;

/** Empty when there is none. An empty one is stored too: that is how the server takes a minimum back. */
export function getMinCashierVersion(): string {
  if (typeof POS_MIN_CASHIER_VERSION !== 'string')
    return (readStoredText(MIN_VERSION_STORAGE_KEY) ?? '').trim();
  writeStoredText(MIN_VERSION_STORAGE_KEY, POS_MIN_CASHIER_VERSION);
  return POS_MIN_CASHIER_VERSION.trim();
}

/** Above 0 when `a` is the later one. Unlike the host it reads "4-beta" as 4: a trial build is not nagged. */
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
