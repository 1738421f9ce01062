/**
 * The page's time is moved by the test, but the shop answers in real time: on a busy computer a request would run
 * into its timeout before it had even arrived. So the page's time waits for the answers that are on their way.
 */
import type { Page } from 'playwright-core';

/** An answer that takes longer is held back on purpose, and is not waited for again. */
const HELD_BACK_MS = 1500;

/** The moments after loading in which a page asks its first questions. */
const FIRST_STEPS_MS = [0, 100, 100];

/** Opens a page whose time stands still from its first moment: it starts alike on a quick computer and a busy one. */
export async function openInOwnTime(page: Page, url: string, time: number, thenMs: number): Promise<void> {
  await page.clock.install({ time: time - 60_000 });
  await page.clock.pauseAt(time);
  await page.goto(url);
  for (const step of FIRST_STEPS_MS) {
    await answersIn(page);
    await page.clock.runFor(step);
  }
  await answersIn(page);
  await page.clock.pauseAt(time + thenMs);
  await answersIn(page);
}

/** Must come before the page's clock is installed, for it keeps a real timer. */
export async function watchAnswers(page: Page): Promise<void> {
  await page.addInitScript(`{
    const [ask, later] = [fetch, setTimeout];
    const awaited = new Set();
    window.fetch = (...question) => {
      const answer = ask(...question);
      const end = new Promise((resolve) => {
        later(resolve, ${HELD_BACK_MS});
        answer.then((response) => response.clone().arrayBuffer()).then(resolve, resolve);
      });
      // One turn more: the page reads its own copy, and may ask the next question.
      const read = end.then(() => new Promise((resolve) => later(resolve))).then(() => awaited.delete(read));
      awaited.add(read);
      return answer;
    };
    window.answersIn = async () => {
      while (awaited.size > 0) await Promise.all(awaited);
    };
  }`);
}

export async function answersIn(page: Page): Promise<void> {
  // A page that is being left waits for nothing.
  await page.evaluate('answersIn()').catch(() => undefined);
}
