/** How a POS page starts: offline, online and in an ordinary browser. */
import { expect, test } from 'vitest';
import { line } from './goods.ts';
import { useTills } from './use-tills.ts';

/**
 * Opens offline, online and plain browser pages through the shared `tills.open` and checks the
 * state in which each one settles. A test first fixes the surroundings: the answers of the desktop
 * host, the data and replies of the server, or a `before` script. It then reads the page's own
 * variables with `till.run`, its visible text with `till.text`, and the requests that reached the
 * host with `till.hostCalls`. Host events are imitated with `till.push`. The order matters where
 * the page starts asynchronously, so several tests wait for `offlineUserReady` before they look at
 * the cashier.
 */
const tills = useTills();

const pairedConfig = { cash_register_id: 3, cash_register_name: 'Касса 1' };

test('the offline page gets from the host the data that the server writes into the online page', async () => {
  const till = await tills.open('offline', {
    host: {
      getStoreSettings: { debt_sales_enabled: false, split_bank_accounts: true, pos_liter_quick_qty: '0.5' },
      getBankAccounts: [{ id: 1, name: 'Kaspi' }],
      getCategoryRestrictions: [{ id: 1, name: 'Алкоголь' }],
      searchProductsOffline: {
        success: true,
        products: [
          { id: 5, is_universal: 0 },
          { id: 9, is_universal: 1 },
        ],
      },
    },
    before: 'window.initBankAccounts = (...args) => spied.push(args)',
  });
  // The cashier arrives from the host asynchronously, so `currentUser` is read only once
  // `offlineUserReady` has resolved. The checks of names and settings below rely on this wait,
  // too.
  expect(await till.run('offlineUserReady.then(() => currentUser)')).toEqual({
    id: 7,
    username: 'aigerim',
    full_name: '',
    display_name: 'Айгерим Сулейменова',
    register_id: 3,
  });
  expect([await till.text('cashierName'), await till.text('posRegisterName')]).toEqual([
    'Айгерим Сулейменова',
    'Касса 1',
  ]);
  expect(await till.text('receiptNumber')).toMatch(/^OFF-\d{6}$/);
  expect([await till.text('appVersion'), await till.text('statusLabel')]).toEqual(['v3.1.4', 'оффлайн']);
  // One value comes from the host and the other from the page's defaults: the host's answer has no
  // rounding mode, so '0.5' and 'none' join to '0.5none'. Host settings must therefore be merged
  // over the defaults and not replace them as a whole.
  expect(await till.run(`storeSettings.pos_liter_quick_qty + storeSettings.pos_rounding_mode`)).toBe(
    '0.5none',
  );
  expect(await till.run('POS_RESTRICTIONS.length')).toBe(1);
  expect(await till.run('paymentTabDebt.disabled')).toBe(true);
  // The host sends products 5 and 9, and only 9 has `is_universal` set. The page must find that
  // product itself, because no setting names it, and then enable the button.
  expect(await till.run('[universalProductBtn.disabled, storeSettings.universal_product_id]')).toEqual([
    false,
    9,
  ]);
  // Parts that need the online page do not exist here.
  expect(
    await till.run(
      `['discountBtn', 'changePriceModal', 'posReloadBtn'].map((id) => document.getElementById(id))`,
    ),
  ).toEqual([null, null, null]);
  // `typeof` gives 'undefined' for a name that was never declared, where a plain read would throw.
  // Two absent names therefore join to 'undefinedundefined'.
  expect(await till.run('typeof posDebugTrack + typeof posConn')).toBe('undefinedundefined');
  expect(till.errors).toEqual([]);
});

// The rows show which source wins. The data of the till has register 6 for cashier 7 in every row,
// yet the paired register 3 and the allowed register 5 are preferred to it. In the last row the
// cashier is 8, so the entry for cashier 7 does not match and the result is 0.
test.each([
  ['the paired register', pairedConfig, {}, 3],
  ['the register that the cashier may use', {}, { allowed_registers: [{ id: 5 }] }, 5],
  ['the cashier’s row in the till’s data', {}, {}, 6],
  ['no register, and never register 1', {}, { id: 8 }, 0],
])('where the offline page takes its register from: %s', async (_, getConfig, cashier, register) => {
  const till = await tills.open('offline', {
    host: {
      getConfig,
      getSelectedCashier: { id: 7, name: 'Айгерим', ...cashier },
      getCashiersOffline: { success: true, cashiers: [{ id: 7, register_id: 6 }] },
    },
  });
  expect(await till.run('currentUser.register_id')).toBe(register);
});

test('without settings from the host the offline page uses defaults, and without a cashier it opens the list of cashiers', async () => {
  // Both requests fail, but the page must still start: settings fall back to defaults, in which
  // debt sales are allowed, and the restrictions become an empty list.
  const till = await tills.open('offline', {
    host: { getStoreSettings: 'fails', getCategoryRestrictions: 'fails' },
  });
  expect(await till.run('[storeSettings.pos_rounding_mode, storeSettings.debt_sales_enabled]')).toEqual([
    'none',
    true,
  ]);
  expect(await till.run('POS_RESTRICTIONS')).toEqual([]);
  // This is the counterpart of the check below: failed settings alone must not send the cashier
  // away from the page. Only a missing cashier does.
  expect(await till.hostCalls('navigateTo')).toEqual([]);

  const nobody = await tills.open('offline', { host: { getSelectedCashier: null } });
  expect(await nobody.hostCalls('navigateTo')).toEqual([['select_cashier']]);
});

test('if the bridge appears late, the offline page still starts, and only once', async () => {
  // The script runs before the page's own code. It keeps the bridge under another name and removes
  // the original, so the page loads as if the host had not connected yet.
  const till = await tills.open('offline', {
    before: 'window.late = DesktopBridge; delete window.DesktopBridge',
  });
  expect(await till.hostCalls('getSelectedCashier')).toEqual([]);
  // The bridge is put back before the event, because the page uses it as soon as it is told. The
  // event is sent twice to prove that a second one does not start the page again.
  await till.run(
    `DesktopBridge = late; for (const _ of [1, 2]) dispatchEvent(new Event('DesktopBridgeReady'))`,
  );
  // Waiting for the cashier first makes the count below meaningful: by then the start has really
  // happened, and it made one request in spite of two events.
  expect(await till.run('offlineUserReady.then(() => currentUser.id)')).toBe(7);
  expect(await till.hostCalls('getSelectedCashier')).toHaveLength(1);
});

test('the online page shows the register and the sellers that the server names', async () => {
  const till = await tills.open('online', {
    data: {
      storeSettings: {
        pos_allow_discount: true,
        pos_allow_cash_operations: true,
        multi_cashier_enabled: true,
      },
      POS_REGISTER_NAME: 'Касса 2',
    },
    server: {
      '/api/pos/cashiers': {
        body: {
          multi_cashier_enabled: true,
          cashiers: [
            { id: 7, name: 'Айгерим' },
            { id: 8, name: '<b>Ерлан' },
          ],
        },
      },
    },
  });
  expect(await till.text('posRegisterName')).toBe('Касса 2');
  expect(await till.isShown('discountBtn')).toBe(true);
  expect(await till.run('cashOpsBtn.hidden')).toBe(false);

  // The sales carry the name of the chosen seller, until the cashier's own name is chosen again.
  await till.page.click('#sellerSelectorWrap');
  // The name contains a tag on purpose. The locator looks for visible text, so if the page
  // inserted the name as HTML, the `<b>` would vanish from the text and nothing would be found.
  await till.page.getByText('<b>Ерлан').click();
  expect(await till.run('[currentSellerId, currentSellerName]')).toEqual([8, '<b>Ерлан']);
  expect(await till.isShown('sellerDropdown')).toBe(false);
  await till.page.click('#sellerSelectorWrap');
  await till.page.locator('.seller-dropdown-item', { hasText: 'Айгерим' }).click();
  // Choosing the cashier's own name stores null and not the number 7, so null means "no separate
  // seller".
  expect(await till.run('[currentSellerId, currentSellerName]')).toEqual([null, null]);
  expect(till.errors).toEqual([]);
});

test("a button is hidden or disabled if the shop's rule for it is off", async () => {
  for (const on of [true, false]) {
    const rules = ['discount', 'price_edit', 'cash_operations'];
    // The server's list of cashiers says in both passes that several sellers are enabled. In the
    // second pass it is therefore the page's own setting that must keep the seller selector
    // hidden.
    const till = await tills.open('online', {
      data: {
        storeSettings: {
          ...Object.fromEntries(rules.map((rule) => [`pos_allow_${rule}`, on])),
          ...{ multi_cashier_enabled: on, universal_product_enabled: on, universal_product_id: 5 },
          loyalty: { enabled: on },
        },
      },
      calls: `applyXReportAllowed(${on})`,
      server: {
        '/api/pos/cashiers': {
          body: { multi_cashier_enabled: true, cashiers: [{ id: 7, name: 'Айгерим' }] },
        },
      },
    });
    const keys = [...['discountBtn', 'cashOpsBtn', 'xReportBtn'], ...['loyaltyBtn', 'sellerSelectorWrap']];
    const visibleIds = () =>
      till.run(`${JSON.stringify(keys)}.filter((id) => !document.getElementById(id).hidden)`);
    // The list of sellers comes with a separate answer of the server, so the visible buttons are
    // polled until they match.
    await expect.poll(visibleIds).toEqual(on ? keys : []);
    expect(await till.run('universalProductBtn.disabled')).toBe(!on);
    // The row's own buttons follow the same rules: a selected row has one button for the discount
    // and one for the price, so the count is 2 with the rules on and 0 with them off.
    await till.run(`cart = [${JSON.stringify(line(1))}]; selectItem(0)`);
    const inRow = `cartItems.querySelectorAll('.cart-discount, .cart-reprice').length`;
    expect(await till.run(inRow)).toBe(on ? 2 : 0);
  }
});

test("the program can be zoomed, minimised and taken out of full screen, but a browser page can't", async () => {
  // The page stores the zoom in percent, but the host takes a factor: 140 becomes 1.4.
  const till = await tills.open('offline', { before: `localStorage.setItem('posZoomLevel', '140')` });
  expect(await till.hostCalls('setZoom')).toEqual([[1.4]]);
  // The calls are chained because each step starts from the result of the last one. From 140 the
  // first step gives 150. The second stays at the limit of 150 but still tells the host. Zero
  // means a reset to 100 and also removes the stored value.
  await till.run('changeZoom(10).then(() => changeZoom(10)).then(() => changeZoom(0))');
  expect(await till.hostCalls('setZoom')).toEqual([[1.4], [1.5], [1.5], [1]]);
  expect([await till.text('zoomValue'), await till.run(`localStorage.getItem('posZoomLevel')`)]).toEqual([
    '100%',
    null,
  ]);
  await till.push('fullscreen-changed', false);
  expect([await till.isShown('fullscreenBtn'), await till.text('windowModeLabel')]).toEqual([
    true,
    'На весь экран',
  ]);
  await till.push('fullscreen-changed', true);
  expect([await till.isShown('fullscreenBtn'), await till.text('windowModeLabel')]).toEqual([
    false,
    'Оконный режим',
  ]);
  await till.push('update-available', { latestVersion: '3.2.0' });
  expect(await till.isShown('updateBadge')).toBe(true);

  // The host still reports a zoom of 1.5, but this page has no stored level, so it must set the
  // host back to 1. Otherwise the label and the real zoom would differ.
  const other = await tills.open('online', { host: { getZoom: 1.5 } });
  expect([await other.hostCalls('setZoom'), await other.text('zoomValue')]).toEqual([[[1]], '100%']);

  const browser = await tills.open('browser');
  expect(await browser.run('[minimizeBtn.hidden, windowModeBtn.hidden, zoomControl.hidden]')).toEqual([
    true,
    true,
    true,
  ]);
});

test.each([
  [768, 1024],
  [1024, 768],
  [1366, 768],
  [1920, 1080],
])('at %i × %i all buttons stay visible at each zoom', async (width, height) => {
  const till = await tills.open('online', {
    size: { width, height },
    data: { storeSettings: { pos_allow_discount: true } },
  });
  // Buttons that are normally optional are shown as well, so that the layout is tested at its
  // fullest.
  await till.run('loyaltyBtn.hidden = articlesBtn.hidden = false');
  const sizes = [];
  for (const zoom of [0.8, 1, 1.5]) {
    await till.run(`document.documentElement.style.setProperty('--zoom', ${zoom})`);
    sizes.push(await till.run<number>('parseFloat(getComputedStyle(document.documentElement).fontSize)'));
    // The point tested lies 4 pixels above the lower edge, so a button that is cut off or covered
    // at the bottom is found, too. Outside the window `elementFromPoint` returns null, which no
    // button contains. The result lists ids or labels, so a failure names the buttons.
    expect(
      await till.run(`[...document.querySelectorAll('.till button:not([hidden])')].filter((button) => {
        const { x, right, bottom } = button.getBoundingClientRect();
        return !button.contains(document.elementFromPoint((x + right) / 2, bottom - 4)) || right > innerWidth;
      }).map((button) => button.id || button.textContent.trim())`),
    ).toEqual([]);
  }
  // Equality with the sorted copy means that the font never shrinks as the zoom grows. The next
  // check counts distinct sizes: at a width of 768 two of the three zooms give the same size,
  // while from 1024 on all three differ.
  expect(sizes).toEqual(sizes.toSorted((one, other) => one - other));
  // On a small tablet the largest zoom does not make the page larger.
  expect(new Set(sizes).size).toBe(width < 1024 ? 2 : 3);
});

test('an expired session is reported in one window, and the cashier can continue offline', async () => {
  const till = await tills.open('online');
  await till.push('session-invalid', { message: 'Первая' });
  // The second event has no message. It must reuse the open window and replace the first text with
  // the default one, which the check below looks for.
  await till.push('session-invalid', {});
  expect(await till.openWindows()).toEqual(['sessionInvalidModal']);
  expect(await till.text('sessionInvalidModal')).toContain('Сессия истекла. Для продолжения работы онлайн');
  await till.page.getByRole('button', { name: 'Перезапустить' }).click();
  expect(await till.hostCalls('restartApp')).toHaveLength(1);
  await till.page.getByText('Продолжить оффлайн').click();
  expect(await till.openWindows()).toEqual([]);
});
