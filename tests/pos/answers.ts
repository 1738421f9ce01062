/**
 * The test moves the page's time, but the shop and the host answer in real time. On a busy computer a request
 * would run into its timeout before it had even arrived. So the page's time waits for the answers that are on
 * their way.
 */
import type { Page } from 'playwright-core';

/** If an answer takes longer, a test holds it back on purpose. Then the page's time moves on without it. */
const HELD_BACK_MS = 1500;

/**
 * The limit for a host method after one of its answers was held back. Its next answers are probably held
 * back, too.
 */
const HELD_BACK_AGAIN_MS = 100;

/** After loading, the page's time moves on in these steps, so that the page sends its first requests. */
const FIRST_STEPS_MS = [0, 100, 100];

/**
 * Opens a page whose time stands still from the start. So it starts in the same way on a fast computer and on
 * a busy one.
 */
export async function openInOwnTime(page: Page, url: string, time: number, thenMs: number): Promise<void> {
  await page.clock.install({ time: time - 60_000 });
  await page.clock.pauseAt(time);
  await page.goto(url);
  for (const step of FIRST_STEPS_MS) {
    await waitForAnswers(page);
    await page.clock.runFor(step);
  }
  await waitForAnswers(page);
  await page.clock.pauseAt(time + thenMs);
  await waitForAnswers(page);
}

/**
 * Call this before the page's clock is installed, because it needs the real `setTimeout`. To watch a fake
 * host as well, pass its bridge through `watchHost` in the page.
 */
export async function watchAnswers(page: Page): Promise<void> {
  await page.addInitScript(`{
    const [ask, later, cancel] = [fetch, setTimeout, clearTimeout];
    const awaited = new Set();
    const limits = {};
    const watch = (answer, limit, onLimit) => {
      const end = new Promise((resolve) => {
        const timer = later(() => resolve(onLimit?.()), limit);
        const stop = () => resolve(cancel(timer));
        answer.then(stop, stop);
      });
      // Wait one more turn of the event loop: the page now reads the answer, and may send its next request.
      const read = end.then(() => new Promise((resolve) => later(resolve))).then(() => awaited.delete(read));
      awaited.add(read);
    };
    window.fetch = (...question) => {
      const answer = ask(...question);
      watch(answer.then((response) => response.clone().arrayBuffer()), ${HELD_BACK_MS});
      return answer;
    };
    // A proxy also watches the methods that a test replaces later.
    window.watchHost = (bridge) => new Proxy(bridge, {
      get(methods, name) {
        const member = methods[name];
        if (typeof member === 'object') return member && watchHost(member);
        if (typeof member !== 'function') return member;
        return (...args) => {
          const answer = member(...args);
          if (!(answer instanceof Promise)) return answer;
          watch(answer, limits[name] ?? ${HELD_BACK_MS}, () => (limits[name] = ${HELD_BACK_AGAIN_MS}));
          // Errors of this promise are handled above, so the browser hides them. A new promise reports them.
          return answer.then();
        };
      },
    });
    window.answersIn = async () => {
      while (awaited.size > 0) await Promise.all(awaited);
    };
  }`);
}

export async function waitForAnswers(page: Page): Promise<void> {
  // This fails while the browser loads another page. Then there is nothing to wait for.
  await page.evaluate('answersIn()').catch(() => undefined);
}
