/**
 * Keeps the last answers in the browser's tab. So the next page can fill its header immediately, and nothing
 * moves when the new answer comes.
 */

export interface CacheEntry {
  key: string;
  lifeMs: number;
}

export const BOOTSTRAP_ENTRY: CacheEntry = { key: 'torvel_bootstrap_v1', lifeMs: 60_000 };
export const UNFISCALIZED_ENTRY: CacheEntry = { key: 'torvel_unfisc_v1', lifeMs: 5 * 60_000 };

export function readCache<Answer>({ key, lifeMs }: CacheEntry): Answer | undefined {
  try {
    const { t, v } = JSON.parse(sessionStorage.getItem(key) ?? '{}');
    return typeof t === 'number' && Date.now() - t <= lifeMs ? v : undefined;
  } catch {
    return undefined;
  }
}

export function writeCache({ key }: CacheEntry, answer: unknown): void {
  try {
    sessionStorage.setItem(key, JSON.stringify({ t: Date.now(), v: answer }));
  } catch {
    // Without the cache the next page waits for the server.
  }
}

export function invalidate(): void {
  try {
    for (const { key } of [BOOTSTRAP_ENTRY, UNFISCALIZED_ENTRY]) sessionStorage.removeItem(key);
  } catch {
    // Without a storage there is no old answer to delete.
  }
}
