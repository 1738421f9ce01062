/** The sale screen on a touch screen: which buttons can be touched, and which parts keep their place. */
import { expect, test } from 'vitest';
import { line } from './goods.ts';
import type { Till } from './till.ts';
import { useTills } from './use-tills.ts';

/**
 * Opens a till page for each test, brings it into a state, and checks which buttons react and
 * where the parts stand. Settings and answers of the server or the desktop host go in through the
 * options of open(); later changes are made by run(), which executes script on the page's own
 * globals, such as cart. Where the place of a touch matters, the tests use mouse clicks at
 * measured coordinates, because a direct call of a handler would not show what lies under the
 * finger.
 */
const tills = useTills();

/**
 * Playwright gives null for an element that is not visible. The exclamation mark only quiets the
 * type checker, so a hidden part fails at the first use of its coordinates.
 */
const boxOf = async (till: Till, selector: string) =>
  (await till.page.locator(selector).first().boundingBox())!;
const discountOptions = { data: { storeSettings: { pos_allow_discount: true } } };

test('a button is disabled only if it calls a function that the page lacks', async () => {
  // The value says whether the button must be disabled. A missing function counts even with spaces
  // around its name or with a known call after it, while methods, keywords and assignments don't
  // count. remove() is allowed because an inline handler also finds the methods of its own
  // element.
  const handlers = {
    'nobodyHasThis()': true,
    ' nobodyHasThis (1); focusSearchInput()': true,
    'focusSearchInput()': false,
    'event.stopPropagation(); focusSearchInput()': false,
    'if (cart.length) focusSearchInput()': false,
    "location.href = '/'": false,
    'return false': false,
    'remove()': false,
  };
  const till = await tills.open('online', {
    before: `document.addEventListener('DOMContentLoaded', () => {
      for (const handler of ${JSON.stringify(Object.keys(handlers))}) {
        const key = document.body.appendChild(document.createElement('button'));
        key.className = 'foreign';
        key.setAttribute('onclick', handler);
      }
    })`,
  });
  const disabledStates = await till.run(
    `[...document.querySelectorAll('.foreign')].map((key) => key.disabled)`,
  );
  // Both lists follow the order in which the keys were written, so each state meets its own
  // handler.
  expect(disabledStates).toEqual(Object.values(handlers));
});

test('the discount button stands on the selected line and on lines with a discount', async () => {
  const till = await tills.open('online', discountOptions);
  const lines = JSON.stringify([line(1), line(2), line(3)]);
  // The discount under key 1 belongs to the first row and not to index 1, while selectedIndex 2
  // means the third row. The middle row has neither and must stay without the button.
  await till.run(`cart = ${lines}; itemDiscounts = { 1: 10 }; selectedIndex = 2; renderCart()`);
  const keys = `[...cartItems.children].map((row) => row.querySelector('.cart-discount') !== null)`;
  expect(await till.run(keys)).toEqual([true, false, true]);

  // A touch slightly beside the check box still ticks it.
  const check = await boxOf(till, '#cartItems .check');
  await till.page.mouse.click(check.x - 10, check.y + check.height + 10);
  expect(await till.run('cart[0].selected')).toBe(true);
});

test('the last seller of a long list can be chosen', async () => {
  const cashiers = Array.from({ length: 14 }, (_, at) => ({ id: at + 1, name: `Продавец ${at + 1}` }));
  const till = await tills.open('online', {
    data: { storeSettings: { multi_cashier_enabled: true } },
    server: { '/api/pos/cashiers': { body: { multi_cashier_enabled: true, cashiers } } },
  });
  await till.page.click('#sellerSelectorWrap');
  const list = await boxOf(till, '#sellerDropdown');
  // The list has to end on the screen; otherwise its last rows could not be reached by touch.
  expect(list.y + list.height).toBeLessThanOrEqual(768);
  await till.page.click('text=Продавец 14');
  expect(await till.run('currentSellerId')).toBe(14);
});

test("on the offline page the buttons keep their places, the cashier's name is not cut, and a notice covers no button", async () => {
  const buttonBoxes = (till: Till) =>
    Promise.all(
      [
        'text=УДАЛИТЬ',
        '.key:has-text("БЫСТРЫЕ")',
        '#universalProductBtn',
        '#priceCheckBtn',
        '.key:has-text("ДОП.")',
      ].map((key) => boxOf(till, key)),
    );
  const onlineBoxes = await buttonBoxes(await tills.open('online', discountOptions));
  const till = await tills.open('offline', {
    host: { getOnlineStatus: { online: false }, getAllUnsyncedCounts: { sales: 128, total: 128 } },
  });
  expect(await buttonBoxes(till)).toEqual(onlineBoxes);
  // The script ends with the promise of the fonts, so run() returns after they have loaded.
  // Measured earlier, the name could have the width of a substitute font.
  await till.run('fullscreenBtn.hidden = false; document.fonts.ready');
  expect(await till.run('cashierName.scrollWidth - cashierName.clientWidth')).toBe(0);

  await till.run(`showToast('Оффлайн чек №OFF-261221-140500 сохранён', 'warning')`);
  const [toast, keys, totals] = await Promise.all(
    ['.toast', '.tool-keys', '.totals'].map((part) => boxOf(till, part)),
  );
  // The notice has to fit into the gap between the lower edge of the tool keys and the upper edge
  // of the totals.
  expect(toast!.y).toBeGreaterThanOrEqual(keys!.y + keys!.height);
  expect(toast!.y + toast!.height).toBeLessThanOrEqual(totals!.y);
});

test('the member’s whole name fits beside "ДОСТАВКА"', async () => {
  const till = await tills.open('online', { data: { storeSettings: { loyalty: { enabled: true } } } });
  const name = 'Жансая Абдрахманова';
  await till.run(`loyaltyMember = { id: 1, name: '${name}', balance: 12500 }; _loyRenderButton()`);
  // Both directions are compared, since a name that wraps to a second line overflows in height and
  // not in width.
  const isWhole = `(({ scrollWidth, clientWidth, scrollHeight, clientHeight }) =>
    scrollWidth <= clientWidth && scrollHeight <= clientHeight)`;
  for (const part of ['.loyalty-name', '#loyaltyBtn'])
    expect(await till.run(`${isWhole}(document.querySelector('${part}'))`), part).toBe(true);
});

test('F1 does not open the help below a window that would cover it', async () => {
  const till = await tills.open('online');
  await till.run(`reopenShiftModal.classList.add('show')`);
  await till.press('F1');
  expect(await till.page.locator('#hotkeysHelpModal.show').count()).toBe(0);
});

test('a double touch on "ДОСТАВКА" does not close the new window by the cross that appears under the finger', async () => {
  const till = await tills.open('online');
  await till.run('loyaltyBtn.hidden = false; showDeliveryModal(); 0');
  // The window is opened once just to learn where its cross appears, then closed. The double click
  // at that point first hits what lies there without the window, and its second half falls on the
  // cross.
  const cross = await boxOf(till, '#deliveryModal .icon-x');
  await till.press('Escape');
  await till.page.mouse.dblclick(cross.x + cross.width / 2, cross.y + cross.height / 2);
  expect(await till.openWindows()).toEqual(['deliveryModal']);
});

test('of the large windows only those that belong to the sale leave the tab "Продажи" bright', async () => {
  const till = await tills.open('online');
  // A sheet counts as bright if the sales tab differs in colour from the pending tab while that
  // sheet is shown. The class is removed again before the next sheet, so that no two are measured
  // together.
  const brightSheets =
    await till.run(`[...document.querySelectorAll('.sheet:not(.free-header)')].filter((sheet) => {
    sheet.classList.add('show');
    const [sales, shut] = [salesTab, pendingTab].map((tab) => getComputedStyle(tab).color);
    sheet.classList.remove('show');
    return sales !== shut;
  }).map(({ id }) => id).sort()`);
  expect(brightSheets).toEqual(['articlesModal', 'loyaltyModal', 'quickProductsModal']);
});

test.each(['online', 'offline'] as const)(
  'a tab in the header closes a window without unfinished work, and a double touch opens the next one once (%s)',
  async (edition) => {
    const till = await tills.open(edition);
    // The braces keep the name show out of the page's globals. push() returns the new length,
    // which is never zero here, so the real function still runs after the call is noted.
    await till.run(`{
      const show = showHistoryModal;
      window.showHistoryModal = () => spied.push(['history']) && show();
    }`);
    for (const [tab, open] of [
      ['pendingTab', ['pendingModal']],
      ['refundTab', ['refundsHistoryModal']],
      ['historyTab', ['historyModal']],
      ['salesTab', []],
    ] as const) {
      await till.page.dblclick(`#${tab}`, { force: true });
      expect(await till.openWindows()).toEqual(open);
    }
    // The history tab was touched twice in a row, yet its function may run once.
    expect(await till.spied()).toEqual([['history']]);
  },
);
