/** The shop's server may write its own online page. */
import { expect, test } from 'vitest';
import { useTills } from './use-tills.ts';

const tills = useTills();

test('a page without windows gets all of them, and its own incomplete ones are replaced', async () => {
  const whole = await tills.open('online');
  const windows = `[...document.querySelectorAll('.modal-overlay')].map(({ id }) => id)`;
  const expected = await whole.run<string[]>(windows);

  const till = await tills.open('online', {
    markup: (html) =>
      html.replace(
        /<div class="virtual-keyboard".*?(?=<script>)/s,
        `<div class="modal-overlay" id="adminAuthModal"><input id="adminAuthPin"></div>
         <div class="modal-overlay" id="extraFunctionsModal"><button id="ownFunction">Own</button></div>
         <div class="modal-overlay" id="ownCustomers"><input id="ccName"></div>`,
      ),
  });
  expect(await till.run<string[]>(windows)).toEqual(['ownCustomers', ...expected]);
  expect(await till.page.locator('#adminAuthModal').count()).toBe(1);
  expect(await till.run(`document.querySelector('#ownFunction') !== null`)).toBe(true);
  expect(await till.run(`document.querySelector('#createCustomerModal #ccName') !== null`)).toBe(true);
  await till.run('openQuickProductsModal()');
  expect(await till.openWindows()).toEqual(['quickProductsModal']);
  expect(till.errors).toEqual([]);
});
