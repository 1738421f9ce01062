/**
 * The test moves the page's time, but the shop and the host answer in real time. On a busy computer a request would
 * run into its timeout before it had even arrived. So the page's time waits for the answers that are on their way.
 */
import type { Page } from 'playwright-core';

/** An answer that takes longer is held back on purpose, and is not waited for again. */
const HELD_BACK_MS = 1500;

/** The limit for a host method whose earlier answer was held back: its next answers probably are, too. */
const HELD_BACK_AGAIN_MS = 100;

/** The moments after loading in which a page asks its first questions. */
const FIRST_STEPS_MS = [0, 100, 100];

/** Opens a page whose time stands still from its first moment: it starts alike on a quick computer and a busy one. */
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
 * Must come before the page's clock is installed, because it keeps a real timer. A fake host is watched when its
 * bridge goes through `watchHost` in the page.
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
      // One turn more: the page reads its own copy, and may ask the next question.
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
          // The page gets a promise of its own. Otherwise the browser would not report an error that the page ignores.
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
  // A page that is being left waits for nothing.
  await page.evaluate('answersIn()').catch(() => undefined);
}
