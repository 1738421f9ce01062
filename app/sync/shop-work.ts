import type { Host, HostState } from '../host.ts';
import { pause } from '../pause.ts';

type AsyncWork = (...args: never[]) => Promise<unknown>;

/**
 * Returns the same functions, but counts how many of them are running. Everything that moves data between the
 * server and the database must be counted, because the till must not change its shop meanwhile. Otherwise it
 * could send the sales of one shop to another, or mark unsent sales as sent.
 */
export function countAsShopWork<Works extends Record<keyof Works, AsyncWork>>(
  state: HostState,
  works: Works,
): Works {
  const countedWorks = Object.entries<AsyncWork>(works).map(([name, work]) => [
    name,
    async (...args: never[]) => {
      state.shopWork++;
      try {
        return await work(...args);
      } finally {
        state.shopWork--;
      }
    },
  ]);
  return Object.fromEntries(countedWorks);
}

/**
 * Aborts all requests, and returns when no counted function is running. The till may then change its shop,
 * but only before the next `await`, because new work could start there.
 */
export async function abortShopWork({ state, http }: Pick<Host, 'state' | 'http'>): Promise<void> {
  do {
    http.abortInflightRequests('касса подключается к другому магазину');
    await pause(20);
  } while (state.shopWork > 0);
}
