/** The last answers, kept for the browser's tab, so that the header doesn't jump from page to page. */

export interface Entry {
  key: string;
  lifeMs: number;
}

export const BOOTSTRAP: Entry = { key: 'torvel_bootstrap_v1', lifeMs: 60_000 };
export const UNFISCALIZED: Entry = { key: 'torvel_unfisc_v1', lifeMs: 5 * 60_000 };

export function readCache<Answer>({ key, lifeMs }: Entry): Answer | undefined {
  try {
    const { t, v } = JSON.parse(sessionStorage.getItem(key) ?? '{}');
    return typeof t === 'number' && Date.now() - t <= lifeMs ? v : undefined;
  } catch {
    return undefined;
  }
}

export function writeCache({ key }: Entry, answer: unknown): void {
  try {
    sessionStorage.setItem(key, JSON.stringify({ t: Date.now(), v: answer }));
  } catch {
    // The next page waits for the server, that is all.
  }
}

export function invalidate(): void {
  try {
    for (const { key } of [BOOTSTRAP, UNFISCALIZED]) sessionStorage.removeItem(key);
  } catch {
    // A storage that can't be reached holds nothing stale.
  }
}
