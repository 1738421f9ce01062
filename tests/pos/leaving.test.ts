/** Leaving the sale screen never loses a receipt without a question. */
import { expect, test } from 'vitest';
import { useTills } from './use-tills.ts';

const tills = useTills();

test('the exit asks about an open receipt: the cashier can park it, or exit and lose it', async () => {
  const till = await tills.open('browser');
  await till.spy('restoreAdminSessionAndRedirect');
  // The replaced parking drops two of three lines, as if the third had been added while the
  // receipt was being saved.
  await till.run(`cart = [{}, {}, {}]; holdCurrentReceipt = async () => { cart = cart.slice(2) }`);
  await till.page.getByRole('button', { name: 'ДОП. ФУНКЦИИ' }).click();
  await till.page.getByRole('button', { name: 'Выход' }).click();
  expect(await till.text('exitConfirmText')).toContain('В корзине 3 поз.');

  // A line that was scanned during the parking stays on the receipt, so the till does not exit.
  await till.page.getByRole('button', { name: 'Отложить и выйти' }).click();
  expect(await till.spied()).toEqual([]);
  expect(await till.run('cart.length')).toBe(1);
  await till.run('exitPos()');
  // The exact name is needed, because "Отложить и выйти" also contains this word. This button
  // exits although one line is still on the receipt.
  await till.page.getByRole('button', { name: 'Выйти', exact: true }).click();
  expect(await till.spied()).toHaveLength(1);
});

test('before a reload the browser asks about an open receipt, but not if the till has already asked', async () => {
  const till = await tills.open('browser', { server: { '/api/health': {} } });
  const asked: string[] = [];
  // Dismissing the browser's question cancels the reload, so the page and its receipt stay for the
  // next step.
  till.page.on('dialog', (dialog) => {
    asked.push(dialog.type());
    dialog.dismiss();
  });
  // A browser asks only if the user has touched the page before.
  await till.page.click('#searchInput');
  // Reloads without the till's own function, as the browser's reload button would.
  await till.run('cart = [{}]; location.reload()');
  await expect.poll(() => asked).toEqual(['beforeunload']);
  expect(await till.run('cart.length')).toBe(1);

  await till.run('reloadPosInterface()');
  await till.page.getByRole('button', { name: 'Обновить', exact: true }).click();
  await till.pass(400);
  // While the page is being replaced, a call into it can fail. The catch then counts as "still one
  // line", and the poll goes on until the new page answers with an empty receipt.
  await expect.poll(() => till.run('cart.length').catch(() => 1)).toBe(0);
  // The one dialog is from the first reload. After "Обновить" in the till's own window the browser
  // must not ask a second time.
  expect(asked).toHaveLength(1);
});

test('with an empty receipt the exit opens /logout immediately, without a question', async () => {
  // A browser stays on its page after an answer with status 204, so the test can read the request
  // without a real sign-out page.
  const till = await tills.open('online', { server: { '/logout': { status: 204 } } });
  await till.run('cart = []; exitPos()');
  await expect.poll(() => till.asked.map((request) => request.path)).toContain('/logout');
});

test('a button is disabled if the page lacks its function', async () => {
  // The stub exists before the page starts, so this button has its function and must stay enabled.
  const till = await tills.open('offline', { before: 'window.openLoyaltyModal = () => {}' });
  await till.run(`loyaltyBtn.hidden = false`);
  expect(await till.run('loyaltyBtn.disabled')).toBe(false);
  // Takes the function name at the start of each enabled button's onclick and keeps the names that
  // window does not have. The backslash is doubled because the expression passes through a
  // template string first.
  expect(
    await till.run(`[...document.querySelectorAll('button[onclick]:not(:disabled)')]
      .map((button) => /^\\w+/.exec(button.getAttribute('onclick'))[0]).filter((name) => !window[name])`),
  ).toEqual([]);
});
