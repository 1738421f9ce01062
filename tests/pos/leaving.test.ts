/** The way out of the sale screen never loses a cart unasked. */
import { expect, test } from 'vitest';
import { useTills } from './use-tills.ts';

const tills = useTills();

test('with goods in the cart the cashier may stay, hold the receipt or drop it', async () => {
  const till = await tills.open('browser');
  await till.spy('restoreAdminSessionAndRedirect');
  await till.run(`cart = [{}, {}, {}]; holdCurrentReceipt = async () => { cart = cart.slice(2) }`);
  await till.page.getByRole('button', { name: 'ДОП. ФУНКЦИИ' }).click();
  await till.page.getByRole('button', { name: 'Выход' }).click();
  expect(await till.text('exitConfirmText')).toContain('В корзине 3 поз.');

  // A line scanned while the receipt was being held stays, and so does the cashier.
  await till.page.getByRole('button', { name: 'Отложить и выйти' }).click();
  expect(await till.spied()).toEqual([]);
  expect(await till.run('cart.length')).toBe(1);
  await till.run('exitPos()');
  await till.page.getByRole('button', { name: 'Выйти', exact: true }).click();
  expect(await till.spied()).toHaveLength(1);
});

test('the browser’s own ways out ask about an open receipt; one that has asked does not ask twice', async () => {
  const till = await tills.open('browser', { server: { '/api/health': {} } });
  const asked: string[] = [];
  till.page.on('dialog', (dialog) => {
    asked.push(dialog.type());
    dialog.dismiss();
  });
  // A browser asks nobody who hasn't touched the page.
  await till.page.click('#searchInput');
  await till.run('cart = [{}]; location.reload()');
  await expect.poll(() => asked).toEqual(['beforeunload']);
  expect(await till.run('cart.length')).toBe(1);

  await till.run('reloadPosInterface()');
  await till.page.getByRole('button', { name: 'Обновить', exact: true }).click();
  await till.pass(400);
  await expect.poll(() => till.run('cart.length').catch(() => 1)).toBe(0);
  expect(asked).toHaveLength(1);
});

test('an empty cart leaves at once; in the program by an address that the host knows', async () => {
  const till = await tills.open('online', { server: { '/logout': { status: 204 } } });
  await till.run('cart = []; exitPos()');
  await expect.poll(() => till.asked.map((request) => request.path)).toContain('/logout');
});

test('a key whose script is missing is off', async () => {
  const till = await tills.open('offline', { before: 'window.openLoyaltyModal = () => {}' });
  await till.run(`loyaltyBtn.hidden = false`);
  expect(await till.run('loyaltyBtn.disabled')).toBe(false);
  expect(
    await till.run(`[...document.querySelectorAll('button[onclick]:not(:disabled)')]
      .map((button) => /^\\w+/.exec(button.getAttribute('onclick'))[0]).filter((name) => !window[name])`),
  ).toEqual([]);
});
