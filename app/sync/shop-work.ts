import type { Host, HostState } from '../host.ts';
import { pause } from '../pause.ts';

type AsyncWork = (...args: never[]) => Promise<unknown>;

/**
 * The same functions, each counted as long as it runs. Whatever carries data between the shop's server and its
 * database goes through here: begun for one shop and ended for another, it would send the one's sales to the
 * other, or mark sales as sent that are not.
 */
export function countAsShopWork<Works extends Record<keyof Works, AsyncWork>>(
  state: HostState,
  works: Works,
): Works {
  const countedWorks = Object.entries<AsyncWork>(works).map(([name, work]) => [
    name,
    async (...args: never[]) => {
      state.shopWorkCount++;
      try {
        return await work(...args);
      } finally {
        state.shopWorkCount--;
      }
    },
  ]);
  return Object.fromEntries(countedWorks);
}

/** Until the caller waits for something else, the till may then change its shop. */
export async function abortShopWork({ state, http }: Pick<Host, 'state' | 'http'>): Promise<void> {
  do {
    http.abortInflightRequests('касса подключается к другому магазину');
    await pause(20);
  } while (state.shopWorkCount > 0);
}
