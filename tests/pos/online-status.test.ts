/** How the page shows its connection to the server, and how the offline page returns to the online page. */
import { expect, test } from 'vitest';
import type { Till } from './till.ts';
import { useTills } from './use-tills.ts';

const tills = useTills();

/** The label, the number on the badge, and the state of the dot. */
const headerState = (till: Till) =>
  till.run(`[
    statusLabel.classList.contains('show') ? statusLabel.textContent : '',
    unsyncedCount.classList.contains('show') ? unsyncedCount.textContent : '',
    [...statusDot.classList].slice(1).join(),
  ]`);

test('the header shows what the host reports: online, uploading or offline', async () => {
  const till = await tills.open('online', { host: { getAllUnsyncedCounts: { sales: 3, total: 3 } } });
  expect(await headerState(till)).toEqual(['синхр...', '3', 'syncing']);
  await till.push('online-status-changed', { online: false });
  expect(await headerState(till)).toEqual(['оффлайн', '3', 'offline']);
  expect(await till.isShown('linkNoteLost')).toBe(true);
  expect(await till.text('linkNoteQueue')).toBe('Продаж в очереди: 3');

  // Records that the server does not book are not shown as an upload, but their number must stay visible.
  await till.run('hostAnswers.getAllUnsyncedCounts = { sales: 0, total: 0, unsent: 2 }');
  await till.push('online-status-changed', { online: true });
  expect(await headerState(till)).toEqual(['', '2', '']);

  await till.run('hostAnswers.getAllUnsyncedCounts = { sales: 0, total: 0 }');
  await till.push('online-status-changed', { online: true });
  expect(await headerState(till)).toEqual(['', '', '']);
  expect(await till.isShown('linkNoteLost')).toBe(false);
  await till.push('sync-complete', {});
  await till.push('sync-progress', { stage: 'products' });
  expect(await till.toasts()).toEqual(['Синхронизация завершена']);
});

test('the page asks the host again after 15 seconds, and shows an unknown state as offline', async () => {
  const till = await tills.open('online', { host: { getOnlineStatus: 'fails' } });
  expect(await headerState(till)).toEqual(['оффлайн', '', 'offline']);
  await till.run('hostAnswers.getOnlineStatus = { online: true }');
  await till.pass(15_000);
  expect(await headerState(till)).toEqual(['', '', '']);
});

test('in a browser the page itself checks whether the server answers', async () => {
  let status = 200;
  const till = await tills.open('browser', { server: { '/api/health': () => ({ status }) } });
  expect(await till.run('isOnline')).toBe(true);
  status = 503;
  const answered = till.page.waitForResponse('**/api/health');
  // The page asks the server half a minute after its start. A longer step would let this request time out.
  await till.pass(26_000);
  await answered;
  await expect.poll(() => headerState(till)).toEqual(['оффлайн', '', 'offline']);
});

test('when the connection is back, the page offers once to go online, but never above a window in use', async () => {
  const till = await tills.open('offline', { host: { getOnlineStatus: { online: false } } });
  const online = { online: true };
  await till.run(`paymentModal.classList.add('show')`);
  await till.push('online-status-changed', online);
  expect(await till.openWindows()).toEqual(['paymentModal']);
  await till.run(`paymentModal.classList.remove('show'); showSessionInvalidModal()`);
  await till.push('online-status-changed', online);
  expect(await till.openWindows()).toEqual(['goOnlineModal']);
  expect(await till.text('goOnlineText')).toMatch(/^Интернет снова есть/);
  await till.page.getByText('Продолжить оффлайн').click();
  await till.push('online-status-changed', online);
  expect(await till.openWindows()).toEqual([]);
});

test('before it goes online the till warns about an open receipt, and it stays offline if the connection is lost again', async () => {
  const till = await tills.open('offline', { host: { checkConnection: { online: true } } });
  await till.spy('exitPos');
  await till.run(`offerGoOnline('gate', 'Возврат недоступен.')`);
  expect(await till.text('goOnlineText')).toMatch(/^Возврат недоступен\. Чтобы работать онлайн/);
  // These lines were scanned after the offer had opened.
  await till.run('cart = [{}, {}]');
  const enterButton = till.page.getByText('Войти онлайн', { exact: true });
  await enterButton.click();
  expect(await till.text('goOnlineCartWarn')).toContain('В корзине 2 поз.');
  expect(await till.spied('exitPos')).toEqual([]);
  await enterButton.click();
  expect(await till.spied('exitPos')).toHaveLength(1);

  await till.run(`cart = []; hostAnswers.checkConnection = { online: false }; offerGoOnline('reconnect')`);
  await enterButton.click();
  expect(await till.toasts()).toContain('Связь снова пропала — остаёмся в оффлайн-режиме');
  expect(await till.spied('exitPos')).toHaveLength(1);
});

test('the till returns to the online page by itself only when the cashier does nothing', async () => {
  const till = await tills.open('offline', { host: { autoOnlineGo: { success: true } } });
  const isPageCovered = () => till.isShown('autoOnlineOverlay');
  const countReturns = async () => (await till.hostCalls('autoOnlineGo')).length;
  const offerReturn = () => till.push('auto-online-check');

  await till.press('Shift');
  await till.pass(9000);
  await offerReturn();
  expect(await isPageCovered()).toBe(false);
  await till.pass(1000);
  await till.run('cart = [{}]');
  await offerReturn();
  expect(await isPageCovered()).toBe(false);
  await till.run(`cart = []; hotkeysHelpModal.classList.add('show')`);
  await offerReturn();
  expect(await isPageCovered()).toBe(false);

  // The offer to go online is no unfinished work. So the page closes it and begins to return to the online
  // page. A key during the short wait cancels the return.
  await till.run(`hotkeysHelpModal.classList.remove('show'); offerGoOnline('reconnect')`);
  await offerReturn();
  expect([await isPageCovered(), await till.openWindows()]).toEqual([true, []]);
  await till.type('4', 800);
  expect([await isPageCovered(), await countReturns()]).toEqual([false, 0]);

  await till.pass(10_000);
  await offerReturn();
  await till.pass(800);
  expect([await isPageCovered(), await countReturns()]).toEqual([true, 1]);
  // The online page has not opened within 20 seconds, so the offline page can be used again.
  await till.pass(20_000);
  expect(await isPageCovered()).toBe(false);

  await till.run('showLastSale(1000, 40)');
  await till.press('Shift');
  await till.pass(19_000);
  await offerReturn();
  expect(await isPageCovered()).toBe(false);
  await till.pass(1000);
  await offerReturn();
  expect(await isPageCovered()).toBe(true);
});
