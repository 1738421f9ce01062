import { applyBootstrap, type Bootstrap, showUnfiscalized } from './apply-bootstrap.ts';
import { BOOTSTRAP_ENTRY, readCache, UNFISCALIZED_ENTRY, writeCache } from './cache.ts';

/** False for the POS pages and the sign-in pages, because they have no header to fill. */
function shouldRun(path: string): boolean {
  return !/^\/(pos(\/|$)|login|cashier-login$)/.test(path);
}

/** Returns undefined after any failure, without a message. The header then keeps what it shows. */
async function fetchJson<Answer>(path: string): Promise<Answer | undefined> {
  try {
    const response = await fetch(path, { credentials: 'same-origin' });
    const isJson = response.headers.get('content-type')?.includes('application/json');
    return response.ok && isJson ? await response.json() : undefined;
  } catch {
    return undefined;
  }
}

export async function fetchBootstrap(): Promise<Bootstrap | undefined> {
  const answer = await fetchJson<Bootstrap>('/api/bootstrap');
  if (answer === undefined) return undefined;
  writeCache(BOOTSTRAP_ENTRY, answer);
  applyBootstrap(answer);
  return answer;
}

async function fetchUnfiscalized(): Promise<void> {
  const answer = await fetchJson('/api/notifications/unfiscalized');
  if (!answer) return;
  writeCache(UNFISCALIZED_ENTRY, answer);
  showUnfiscalized(answer);
}

function scheduleDeferred(work: () => void): void {
  if (typeof requestIdleCallback === 'function') requestIdleCallback(work, { timeout: 2000 });
  else setTimeout(work, 200);
}

export function initHeader(): void {
  if (!shouldRun(location.pathname)) return;
  applyBootstrap(readCache(BOOTSTRAP_ENTRY));
  const unfiscalized = readCache(UNFISCALIZED_ENTRY);
  if (unfiscalized !== undefined) showUnfiscalized(unfiscalized);
  void fetchBootstrap();
  // This request is slow for the server, and the page can be drawn without it. So it is sent later.
  scheduleDeferred(fetchUnfiscalized);
}
