/*
 * Tests how a till is connected to a shop, by a pairing code or by filling in the form, and how
 * its register is chosen. Pairing requests go to a real practice shop that is started once for all
 * tests, or to routes that imitate broken servers; saving and testing a connection go to fake till
 * handlers. The expected order is to save the connection, then the register, and then to open the
 * loading page. Several tests check that nothing is saved, or that a token is not sent, when a
 * step is refused.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { RequestHandlers } from '../../app/bridge/contract.ts';
import { createShop, type Shop } from '../../practice-shop/server.ts';
import { useLocalPages, waitUntilPasses } from './local-pages.ts';

const openPage = useLocalPages();
let shop: Shop;

// The shop must be running before the first test, because the default configuration and the
// expected values contain its address.
beforeAll(async () => {
  shop = await createShop();
});
afterAll(() => shop.close());

function tillHandlers(changes: RequestHandlers = {}): RequestHandlers {
  return {
    'get-config': () => ({ server_url: shop.url, shop_code: '', token: '' }) as never,
    'get-app-version': () => '3.1.4',
    'save-connection': () => ({ success: true }),
    'save-cash-register': () => ({ success: true }),
    'navigate-to': () => {},
    ...changes,
  };
}

test('a code of six digits pairs the till, also after a wrong code', async () => {
  const { page, calls } = await openPage('setup', tillHandlers(), { lateBridge: true });
  await page.getByRole('button', { name: 'Подключить по коду' }).tap();
  await page.getByText(`Сервер: ${shop.url}`).waitFor();
  const code = shop.pairingCode();
  // Picks a code that is sure to be wrong, even if the shop happens to have issued 000000.
  await page.keyboard.type(code === '000000' ? '000001' : '000000');
  await page.getByText('Неверный код подключения').waitFor();

  // The first digit is touched and the other five are pressed, so both ways of typing must fill
  // the same code. The extra 9 is a seventh digit and must not disturb the pairing.
  await page.getByRole('button', { name: code[0], exact: true }).tap();
  // The numeric keypad without Num Lock, as it is after a restart.
  for (const digit of `${code.slice(1)}9`) await page.keyboard.press(`Numpad${digit}`);
  const { shop_code, token, shop_name } = shop.settings();
  await page.getByText(`Подключено: ${shop_name} · Касса 1`).waitFor();
  await page.clock.runFor(1200);
  await waitUntilPasses(() => expect(calls.at(-1)).toEqual(['navigate-to', 'loading']));
  // The two calls just before the navigation, in this order. The exact comparison also shows that
  // the wrong code saved nothing in between.
  expect(calls.slice(-3, -1)).toEqual([
    ['save-connection', shop.url, shop_code, token, 1],
    ['save-cash-register', 1, 'Касса 1'],
  ]);
});

test('if saving fails, the error is shown, and the data from the used code can be saved by hand', async () => {
  // The first save fails and the later ones succeed, since mockReturnValue below applies once this
  // single answer is used up.
  const saveConnection = vi.fn().mockReturnValueOnce({ success: false, error: 'Диск переполнен' });
  const { page, calls } = await openPage(
    'setup',
    tillHandlers({
      'save-connection': saveConnection.mockReturnValue({ success: true }),
      'test-connection': () => ({ success: true, message: '', shop_name: 'Лавка', store_id: 4 }),
      'get-cash-registers': () => ({ success: true, registers: [{ id: 2, name: '<b>Касса</b> 2' }] }),
    }),
  );
  await page.getByRole('button', { name: 'Подключить по коду' }).click();
  await page.keyboard.type(shop.pairingCode());
  await page.getByText('Не удалось сохранить настройки: Диск переполнен').waitFor();
  expect(calls.some(([name]) => name === 'navigate-to')).toBe(false);

  await page.keyboard.press('Escape');
  // Nothing is typed into the form. Enter is enough because the page has filled it with the data
  // that the used code returned.
  await page.getByLabel('Токен подключения').press('Enter');
  await page.getByText('Подключено к магазину: Лавка').waitFor();
  const { shop_code, token } = shop.settings();
  // Address, shop code and token are those from the pairing, but the 4 is the store_id that
  // test-connection answered.
  expect(saveConnection).toHaveBeenLastCalledWith(shop.url, shop_code, token, 4);
  await page.clock.runFor(1000);
  await page.getByRole('button', { name: '<b>Касса</b> 2' }).click();
  await page.getByText('Касса <b>Касса</b> 2 привязана к устройству').waitFor();
  await page.clock.runFor(1000);
  await waitUntilPasses(() => expect(calls.at(-1)).toEqual(['navigate-to', 'loading']));
});

test('if a server does not answer, the next one is asked, and its answer counts', async () => {
  // Without a server in the configuration, the page goes through its own list of servers.
  const { page, calls } = await openPage('setup', tillHandlers({ 'get-config': () => ({}) as never }));
  const askedServers: string[] = [];
  // Catches every https request of the page, so the behaviour depends on how many requests came
  // before: the first hangs, the second gets a 502, and later ones fail at once.
  await page.route(/^https:/, async (route) => {
    askedServers.push(new URL(route.request().url()).hostname);
    if (askedServers.length === 1) return; // never answers
    if (askedServers.length === 2) return route.fulfill({ status: 502, body: '<h1>Bad gateway</h1>' });
    await route.abort();
  });
  await page.getByRole('button', { name: 'Подключить по коду' }).click();
  await page.keyboard.type('123456');
  // The first request must be under way before the clock moves, or the page's waiting time might
  // not have begun.
  await waitUntilPasses(() => expect(askedServers).toHaveLength(1));
  await page.clock.runFor(15_000);
  await page.getByText('Ошибка сервера (502)').waitFor();
  // The 502 counts as an answer, so the search ends there and no third server is asked.
  expect(askedServers).toEqual(['torvel.example', 'kassa.torvel.example']);

  await page.keyboard.type('123456');
  await page.getByText('Нет связи с сервером. Проверьте интернет и попробуйте ещё раз.').waitFor();
  // The prefix covers both save-connection and save-cash-register.
  expect(calls.some(([name]) => String(name).startsWith('save'))).toBe(false);
});

// The configuration has a shop code and a token but no cash_register_id, so the page skips the
// connection form. The name of the current register is shown even when the shop offers none.
test('a connected till without a register opens the choice of the register', async () => {
  const { page } = await openPage(
    'setup',
    tillHandlers({
      'get-config': () =>
        ({ server_url: 'https://x', shop_code: 'x', token: 'x', cash_register_name: 'Касса 9' }) as never,
      'get-cash-registers': () => ({ success: true, registers: [] }),
    }),
  );
  await page.getByText('Нет доступных касс в этом магазине. Создайте кассу в настройках.').waitFor();
  await page.getByText('Текущая касса: Касса 9').waitFor();
});

test('Escape leads a paired till from its settings back to the cashier page', async () => {
  const pairedConfig = { server_url: shop.url, shop_code: 'x', token: 'x', cash_register_id: 1 };
  const { page, calls } = await openPage(
    'setup',
    tillHandlers({ 'get-config': () => pairedConfig as never }),
  );
  await page.getByRole('button', { name: 'Назад' }).waitFor();
  await page.getByRole('button', { name: 'Подключить по коду' }).click();
  // The first Escape closes the code entry and returns to the settings. Only the second one leaves
  // the page.
  await page.keyboard.press('Escape');
  await page.getByText('Настройка подключения').waitFor();
  expect(calls.some(([name]) => name === 'navigate-to')).toBe(false);
  await page.keyboard.press('Escape');
  await waitUntilPasses(() => expect(calls.at(-1)).toEqual(['navigate-to', 'select_cashier']));
});

test('a pairing answer without a register is refused, and the next code can be typed', async () => {
  const { page, calls } = await openPage('setup', tillHandlers());
  const json = { success: true, shop_code: 'x', token: 'x', cash_register: null };
  // The route answers one request and is then removed, so the second code reaches the practice
  // shop and pairs normally.
  await page.route('**/pair', (route) => route.fulfill({ json }), { times: 1 });
  await page.getByRole('button', { name: 'Подключить по коду' }).click();
  await page.keyboard.type('123456');
  await page.getByText('Сервер вернул неполные данные').waitFor();
  expect(calls.some(([name]) => String(name).startsWith('save'))).toBe(false);
  await page.keyboard.type(shop.pairingCode());
  await page.getByText('Подключено:').waitFor();
});

test('the stored token is sent only to the server that issued it', async () => {
  const pairedConfig = { server_url: 'https://own.test', shop_code: 'x', token: 'kept', cash_register_id: 1 };
  // Every test of the connection is refused, which keeps the page on the form for the next
  // attempt.
  const testConnection = vi.fn(() => ({ success: false, message: 'Отказ', shop_name: '', store_id: 1 }));
  const { page } = await openPage(
    'setup',
    tillHandlers({ 'get-config': () => pairedConfig as never, 'test-connection': testConnection }),
  );
  await page.getByRole('button', { name: 'Назад' }).waitFor();
  const [server, token] = [page.locator('#serverUrl'), page.locator('#token')];
  // The field contains the stored token. With one more character, it still does not count as a newly typed
  // token, so the page must not send it to another server.
  await token.press('End');
  await token.press('1');
  // Another host and the same host over http both count as a different server. The token field is
  // emptied, and the form is refused as incomplete.
  for (const address of ['https://other.test', 'http://own.test']) {
    await server.fill(address);
    await server.press('Enter');
    await page.getByText('Заполните все поля').waitFor();
    expect(await token.inputValue()).toBe('');
    // Going back to the own server brings the stored token back for the next round. The slash at
    // the end makes no difference.
    await server.fill('https://own.test/');
  }
  await server.press('Enter');
  await page.getByText('Отказ').waitFor();

  // A newly typed token belongs to the cashier, not to an address, so it must survive when the
  // address is completed after it.
  await server.fill('https://other.tes');
  await token.fill('typed');
  await server.fill('https://other.test');
  await server.press('Enter');
  // Two calls in all: the attempts with an emptied token never got as far as test-connection. The
  // first call has kept, not kept1, so the added character was discarded.
  await waitUntilPasses(() =>
    expect(testConnection.mock.calls).toEqual([
      ['https://own.test/', 'x', 'kept'],
      ['https://other.test', 'x', 'typed'],
    ]),
  );
});

test('unsent records of the old shop are named, and left behind only if the cashier confirms it', async () => {
  const unsentRecordsError = { success: false, error: 'Ждут отправки: продажи — 3.', leaves_records: true };
  // In the save-connection handler, shop is the list of arguments and hides the practice shop. Its
  // fifth entry is the cashier's confirmation; without it the save is refused with leaves_records.
  const { page, calls } = await openPage(
    'setup',
    tillHandlers({
      'save-connection': (...shop) => (shop[4] ? { success: true } : unsentRecordsError),
      'test-connection': () => ({ success: true, message: '', shop_name: 'Лавка', store_id: 4 }),
      'get-cash-registers': () => ({ success: true, registers: [] }),
    }),
  );
  await page.locator('#shopCode').fill('x');
  await page.locator('#token').fill('x');
  await page.keyboard.press('Enter');
  await page.getByText(unsentRecordsError.error).waitFor();
  await page.getByRole('button', { name: 'Отмена' }).click();
  await page.getByText('касса осталась в прежнем магазине').waitFor();
  // Cancelling must not try to save again.
  expect(calls.filter(([name]) => name === 'save-connection')).toHaveLength(1);

  // The same question must appear on the pairing path. Confirming it repeats the save with the
  // fifth argument set, and the register is saved after that.
  await page.getByRole('button', { name: 'Подключить по коду' }).click();
  await page.keyboard.type(shop.pairingCode());
  await page.getByText(unsentRecordsError.error).waitFor();
  await page.getByRole('button', { name: 'Всё равно подключить' }).click();
  await page.getByText('Подключено:').waitFor();
  expect(calls.at(-1)).toEqual(['save-cash-register', 1, 'Касса 1']);
});
