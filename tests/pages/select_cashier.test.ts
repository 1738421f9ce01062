/*
 * Checks which cashiers the page offers, in what order, and what it saves when one is touched.
 * Fake handlers supply the server's list, the offline list, the local shift and the last online
 * cashier, and the page combines them into cards. After a touch, set-selected-cashier must come
 * directly before navigate-to, because the PIN page works with the saved cashier. Some handlers
 * are mocks kept in a variable, so that a test can change the answer and refresh the same page.
 */
import { expect, test, vi } from 'vitest';
import type { RequestHandlers } from '../../app/bridge/contract.ts';
import { findDrawingFaults } from '../drawing-faults.ts';
import { useLocalPages, waitUntilPasses } from './local-pages.ts';

const openPage = useLocalPages();

function tillHandlers(changes: RequestHandlers): RequestHandlers {
  return {
    'get-config': () => ({ cash_register_name: 'Касса 1' }) as never,
    'get-online-status': () => ({ online: true }),
    'check-connection': () => ({ online: true }),
    'get-local-shift': () => ({ success: true, shift: null }),
    'get-last-online-cashier': () => ({ cashier_id: 3, cashier_name: 'Тимур' }),
    'get-db-info': () => ({ productsCount: 300, lastSyncTime: '26.12.2025, 08:02:11' }),
    'set-selected-cashier': () => ({ success: true }),
    'navigate-to': () => {},
    'exit-app': () => {},
    ...changes,
  };
}

/**
 * Hidden cards would otherwise be counted too; :visible is Playwright's own addition to CSS
 * selectors.
 */
const visibleCardSelector = '.cashier:visible';

test('online the cashiers are sorted, names are shown as plain text, and a touch opens the PIN page', async () => {
  const chosen = { id: 5, name: 'Яна', has_pin: true, has_open_shift: true, shift_opened_at: '08:02' };
  const { page, calls } = await openPage(
    'select_cashier',
    tillHandlers({
      'get-cashiers': () => ({
        success: true,
        cashiers: [
          { id: 1, name: 'Без Кода', has_pin: false },
          { id: 2, name: '<img src=x onerror=alert(1)>', has_pin: true },
          { id: 3, name: 'Ёлка Ә', has_pin: true },
          { id: 4, name: 'Ерлан', has_pin: true },
          { ...chosen, allowed_registers: [{ id: 9 }] },
        ],
      }),
    }),
    { lateBridge: true },
  );
  await page.getByText('5 кассиров').waitFor();
  // The cashier with the open shift comes first and the one without a PIN last, although Б would
  // sort before Е. The tag must come back as text, which shows that it was not parsed as HTML.
  expect(await page.locator(`${visibleCardSelector} .name`).allTextContents()).toEqual([
    'Яна',
    '<img src=x onerror=alert(1)>',
    'Ёлка Ә',
    'Ерлан',
    'Без Кода',
  ]);
  expect(await page.locator(visibleCardSelector).first().innerText()).toContain('Смена открыта\nс 08:02');
  expect(await page.locator(visibleCardSelector).last().isDisabled()).toBe(true);

  await page.getByText('Яна').tap();
  await waitUntilPasses(() => expect(calls.at(-1)).toEqual(['navigate-to', 'pin']));
  // The server's cashier has no register_id of its own; the page takes the 9 from
  // allowed_registers and keeps the other fields unchanged.
  expect(calls.at(-2)).toEqual([
    'set-selected-cashier',
    { ...chosen, allowed_registers: [{ id: 9 }], register_id: 9 },
  ]);
});

test('when the server has died, only the owner of the open shift can be chosen', async () => {
  // Months count from zero, so 11 is December. The date is built in local time and sent as UTC,
  // and the page must turn it back into 08:02.
  const shift = {
    owner_cashier_id: 7,
    owner_name: 'Айгерим',
    opened_at: new Date(2025, 11, 26, 8, 2).toISOString(),
  };
  const localShift = vi.fn().mockReturnValue({ success: true, shift });
  const { page, calls } = await openPage(
    'select_cashier',
    tillHandlers({
      'get-config': () => ({ cash_register_name: 'Касса у главного входа, второй этаж' }) as never,
      'get-online-status': vi.fn().mockReturnValueOnce({ online: true }).mockReturnValue({ online: false }),
      'get-cashiers': () => ({ success: false, error: 'Ошибка: connect ECONNREFUSED' }),
      'check-connection': () => ({ online: false }),
      'get-local-shift': localShift,
      'get-cashiers-offline': () => ({
        success: true,
        cashiers: [
          { id: 3, name: 'timur', display_name: 'Тимур', pin_hash: 'x' },
          { id: 7, name: 'aigerim', display_name: 'Айгерим', pin_hash: 'x', register_id: 2 },
          // With so many cashiers, the header also has a search field.
          ...Array.from({ length: 20 }, (_, at) => ({
            id: 8 + at,
            name: `saule ${at}`,
            has_pin: true,
            pin_hash: null,
          })),
        ],
      }),
    }),
  );
  await page
    .getByText(
      'На этой кассе открыта смена — Айгерим, с 08:02. Другой кассир сможет работать после её закрытия.',
    )
    .waitFor();
  // The cards appear after the warning.
  await page.locator(visibleCardSelector).first().waitFor();
  // The till reports 26.12.2025, 08:02:11; the page drops the comma and the seconds.
  expect(await page.locator('#lastSync').textContent()).toBe('Последняя синхронизация: 26.12.2025 08:02');
  // The shift owner, id 7, has moved ahead of id 3, who is listed before him in the answer. Three
  // of the 22 cashiers are enough to see that the others are blocked.
  expect((await page.locator(`${visibleCardSelector} .state`).allTextContents()).slice(0, 3)).toEqual([
    'Смена открыта\nс 08:02',
    'Недоступен',
    'Недоступен',
  ]);
  await page.locator(visibleCardSelector).first().tap();
  await waitUntilPasses(() => expect(calls.at(-1)).toEqual(['navigate-to', 'pin']));
  expect(calls.at(-2)?.[1]).toMatchObject({ id: 7, name: 'Айгерим', register_id: 2, can_offline_auth: true });

  // Without an open shift, the cashier who signed in online last can be chosen.
  localShift.mockRejectedValue(new Error('no such table'));
  // The navigate-to handler does nothing, so the page is still open and can be refreshed. The
  // failing shift query must be treated as no open shift, not as an error that blocks everybody.
  await page.getByRole('button', { name: 'Обновить' }).click();
  await page.getByText('только последний активный кассир — Тимур').waitFor();
  await page.locator(visibleCardSelector).first().waitFor();
  // Тимур was blocked a moment ago and is now the only choice, because get-last-online-cashier
  // names his id, 3. Айгерим is blocked although her PIN is stored too.
  expect(await page.locator(`${visibleCardSelector}:enabled .name`).allTextContents()).toEqual(['Тимур']);
  expect(await findDrawingFaults(page)).toEqual([]);
});

test('a long list of cashiers has pages and a search by name', async () => {
  // The leading zero makes the order by text equal to the order by number; without it, 10 would
  // come before 2.
  const names = Array.from({ length: 30 }, (_, at) => `Кассир ${String(at).padStart(2, '0')}`);
  const cashiers = [...names, 'Алёна Ким'].map((name, id) => ({ id, name, has_pin: true }));
  const list = vi.fn().mockReturnValue({ success: true, cashiers });
  const { page } = await openPage('select_cashier', tillHandlers({ 'get-cashiers': list }));
  await page.getByText('1–12 из 31').waitFor();
  // With 12 cards to a page, the key leads to 13–24 and the button to 25–31, which leaves 7 cards
  // on the last page.
  await page.keyboard.press('PageDown');
  await page.getByRole('button', { name: 'Следующая страница' }).click();
  await page.getByText('25–31 из 31').waitFor();
  expect(await page.locator(visibleCardSelector).count()).toBe(7);
  expect(await page.getByRole('button', { name: 'Следующая страница' }).isDisabled()).toBe(true);

  const search = page.getByLabel('Найти кассира по имени');
  // The search ignores case and treats Ё as Е, so this finds Алёна.
  await search.fill('АЛЕНА');
  // Without exact, a text such as "31 кассир" would match as well, and the wait could end before
  // the search has run.
  await page.getByText('1 кассир', { exact: true }).waitFor();
  expect(await page.locator(visibleCardSelector).innerText()).toContain('Алёна Ким');
  await search.fill('нет такого');
  await page.getByText('Нет кассира с таким именем').waitFor();

  // Replaces the answer for later calls, so the refresh below gets a refusal with the server's own
  // message.
  list.mockReturnValue({ success: false, error: 'Магазин закрыт' });
  await page.getByRole('button', { name: 'Обновить' }).click();
  await page.getByText('Магазин закрыт').waitFor();
  expect(await page.locator(visibleCardSelector).count()).toBe(0);
});
