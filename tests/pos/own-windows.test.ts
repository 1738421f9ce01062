/** The shop's server may write its own online page. */
import { expect, test } from 'vitest';
import { useTills } from './use-tills.ts';

const tills = useTills();

// The first till opens the page as it is and supplies the list of window ids to compare with, in
// the order in which they stand in the document.
test('a page without windows gets all of them, and its own incomplete ones are replaced', async () => {
  const whole = await tills.open('online');
  const windows = `[...document.querySelectorAll('.modal-overlay')].map(({ id }) => id)`;
  const expected = await whole.run<string[]>(windows);

  // The lazy pattern cuts everything from the keyboard up to the next script, which stays. The
  // page then has only three windows, and two of them bear ids that the full set uses, too.
  const till = await tills.open('online', {
    markup: (html) =>
      html.replace(
        /<div class="virtual-keyboard".*?(?=<script>)/s,
        `<div class="modal-overlay" id="adminAuthModal"><input id="adminAuthPin"></div>
         <div class="modal-overlay" id="extraFunctionsModal"><button id="ownFunction">Own</button></div>
         <div class="modal-overlay" id="ownCustomers"><input id="ccName"></div>`,
      ),
  });
  // The shop's window with an unknown id stays and comes first. Both incomplete windows give way
  // to full ones in the usual order.
  expect(await till.run<string[]>(windows)).toEqual(['ownCustomers', ...expected]);
  expect(await till.page.locator('#adminAuthModal').count()).toBe(1);
  expect(await till.run(`document.querySelector('#ownFunction') !== null`)).toBe(true);
  expect(await till.run(`document.querySelector('#createCustomerModal #ccName') !== null`)).toBe(true);
  await till.run('openQuickProductsModal()');
  expect(await till.openWindows()).toEqual(['quickProductsModal']);
  expect(till.errors).toEqual([]);
});

test('elements that the page hides by their style are shown when the shop uses them', async () => {
  const ids = ['discountBtn', 'sellerSelectorWrap', 'localSearchToggle', 'loyaltyBtn', 'cartServiceFeeRow'];
  const hiddenElement = new RegExp(`(id="(?:${ids.join('|')})"[^>]*) hidden>`, 'g');
  const till = await tills.open('online', {
    data: {
      storeSettings: {
        pos_allow_discount: true,
        multi_cashier_enabled: true,
        loyalty: { enabled: true },
        service_fee_enabled: true,
        service_fee_percent: 10,
      },
    },
    server: {
      '/api/pos/cashiers': { body: { multi_cashier_enabled: true, cashiers: [{ id: 7, name: 'Айгерим' }] } },
    },
    // The pattern needs exactly one space before a final "hidden", so line breaks between
    // attributes are reduced to spaces first. For example, id="loyaltyBtn" hidden> becomes
    // id="loyaltyBtn" style="display: none">.
    markup: (html) => html.replace(/\s+/g, ' ').replace(hiddenElement, '$1 style="display: none">'),
  });
  await till.run(
    `addToCart({ id: 1, name: 'Чай', price: 100, unit: 'шт', service_fee: true }); renderCart()`,
  );
  // The cashiers come from a request, so the elements may appear one after another.
  await expect.poll(async () => Promise.all(ids.map((id) => till.isShown(id)))).toEqual(ids.map(() => true));
});
