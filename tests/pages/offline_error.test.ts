/*
 * Flips a fake till from offline to online while the page is open, and reads from the recorded
 * calls what the page asked for and where it went.
 */
import { expect, test } from 'vitest';
import { useLocalPages, waitUntilPasses } from './local-pages.ts';

const openPage = useLocalPages();

test('the page checks the connection by itself and on Enter, and opens the POS page when the server is back', async () => {
  let online = false;
  const { page, calls } = await openPage('offline_error', {
    'check-connection': () => ({ online }),
    'navigate-to': () => {},
  });
  await page.keyboard.press('Enter');
  await page.getByText('Сервер недоступен. Попробуйте позже.').waitFor();
  await page.clock.runFor(3000);
  expect(await page.locator('#line').isVisible()).toBe(false);
  expect(calls).toEqual([['check-connection']]);

  await page.keyboard.press('Escape');
  await waitUntilPasses(() => expect(calls.at(-1)).toEqual(['navigate-to', 'select_cashier']));

  // The check-connection handler reads this variable on every call, so the next check already
  // answers true.
  online = true;
  await page.clock.runFor(2000);
  await waitUntilPasses(() => expect(calls.at(-1)).toEqual(['navigate-to', 'pos']));
});
