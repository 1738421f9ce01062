/**
 * If the first half of a double touch opens a window, the second half does nothing there. Quick touches on
 * purpose still work, for example with two thumbs.
 */
import type { CDPSession } from 'playwright-core';
import { beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { product } from './goods.ts';
import type { Till } from './till.ts';
import { useTills } from './use-tills.ts';
import { windowCases } from './window-cases.ts';

const line = { product_id: 1, name: 'Чай', barcode: '1', price: 100, quantity: 1, unit: 'шт.' };
const shift = { id: 1, opened_at: '2026-12-21T09:00:00', opened_hours_ago: 100, expected_cash: 1000 };

const tills = useTills();
/**
 * Both describe blocks assign `till` and `finger` in their own `beforeAll`, and the helpers use
 * whichever page was opened last. The tests therefore have to run one after another.
 */
let till: Till;
let finger: CDPSession;

/**
 * Sends a raw touch through the DevTools protocol, so that the browser itself derives the pointer
 * events and the click from it. `finger` must belong to the page that is open now.
 */
async function touchPoint({ x, y }: { x: number; y: number }): Promise<void> {
  await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y }] });
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  // The browser makes the click a little later.
  await till.page.waitForTimeout(20);
}

/** Notes which buttons of a window a click reaches, and prevents their action. */
const recordHitsScript = `window.hits = [];
  document.documentElement.addEventListener('click', (click) => {
    if (!click.target.closest('.modal-overlay')) return;
    hits.push(click.target.closest('button')?.textContent.trim());
    click.stopPropagation();
    click.preventDefault();
  }, { capture: true })`;

/**
 * Closes the windows, removes the opener, leaves one line in the receipt and empties `hits`. The
 * tests of the quick cashier cut off the last statement, because `recordHitsScript` did not run on
 * their page and the name `hits` would throw there.
 */
const resetScript = `_bcCloseModal(); for (const left of document.querySelectorAll('.modal-overlay.show')) left.classList.remove('show');
  document.getElementById('opener')?.remove();
  cart = [${JSON.stringify(line)}]; renderCart(); hits.length = 0`;

/** The most dangerous button of the window: the red one, otherwise the last one. */
const findWorstButtonScript = `(() => {
  const upper = [...document.querySelectorAll('.modal-overlay.show')].at(-1);
  const keys = [...upper.querySelectorAll('button:enabled')].filter((key) => {
    const { x, y, width, height } = key.getBoundingClientRect();
    return width > 0 && key.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  });
  const key = keys.find((own) => own.matches('.btn-danger')) ?? keys.at(-1);
  const { x, y, width, height } = key?.getBoundingClientRect() ?? {};
  return key && { x: x + width / 2, y: y + height / 2 };
})()`;

describe.each([
  { width: 1024, height: 768 },
  { width: 1920, height: 1080 },
])('at $width × $height', (size) => {
  beforeAll(async () => {
    till = await tills.open('online', { size, server: { '/api/shift/current': { body: { shift } } } });
    finger = await till.page.context().newCDPSession(till.page);
    await till.page.locator('#staleShiftModal').waitFor();
    await till.run(recordHitsScript);
  });

  const rows = windowCases.filter(({ offline }) => !offline);
  test.each(rows.map((row) => [`${row.id} ${row.step ?? ''}`, row] as const))(
    'the second half of a double touch does nothing in %s',
    async (_, row) => {
      // A row without its own script is shown by its class alone; the browser offers an element
      // with an id as a global variable of that name.
      const open = row.open ?? `${row.id}.classList.add('show')`;
      await till.run(`(async () => { ${resetScript}; ${open} })()`);
      const key = await till.run<{ x: number; y: number } | null>(findWorstButtonScript);
      // Without an enabled and uncovered button there is nothing to hit. Otherwise the opener of
      // 20 px is centred on the point: x = 500 gives left = 490, so it reaches from 490 to 510.
      if (!key) return;
      // Put a button that opens the window at the same place as the dangerous button.
      await till.run(`(() => { ${resetScript};
      const opener = Object.assign(document.createElement('button'), { id: 'opener' });
      opener.style = 'position: fixed; z-index: 1; width: 20px; height: 20px; left: ${key.x - 10}px; top: ${key.y - 10}px';
      opener.onclick = () => { window.opened = (async () => { ${open} })() };
      document.body.append(opener);
    })()`);
      // Two touches with a key between them are no double touch.
      await till.press('Shift');
      await touchPoint(key);
      // `opened` is the promise of the opening script, so the second touch waits until the window
      // has finished opening.
      await till.run('opened');
      // Without this check an empty `hits` could also mean that the window never came.
      expect(await till.openWindows()).toContain(row.id);
      await touchPoint(key);
      expect(await till.run('hits')).toEqual([]);
      // The counter-check: after a second, a single click at the same point must reach a button.
      // This proves that the empty list above came from the ignored touch and not from a wrong
      // position.
      await till.pass(1000);
      await till.page.mouse.click(key.x, key.y);
      expect(await till.run('hits')).toHaveLength(1);
    },
  );
});

describe('a quick cashier', () => {
  beforeAll(async () => {
    const server = { '/api/pos/products-by-ids': { body: { products: [product(1)] } } };
    // Keeps the browser's own clock under another name; the busy loop further down measures its
    // 300 ms with it.
    till = await tills.open('browser', {
      server,
      before: 'window.realTime = performance.now.bind(performance)',
    });
    finger = await till.page.context().newCDPSession(till.page);
  });

  // Measures once, in window coordinates. The point stays the same when the page is drawn again,
  // which is what the tests here rely on.
  const middleOf = (selector: string) =>
    till.run<{ x: number; y: number }>(`(() => {
      const { x, y, width, height } = document.querySelector('${selector}').getBoundingClientRect();
      return { x: x + width / 2, y: y + height / 2 };
    })()`);

  test('removes products from a bundle by quick touches, although the button is drawn again after each touch', async () => {
    await till.run(`openBundleChoiceModal({ bundle_choices: [{ choice_count: 9, allow_duplicates: true,
      allowed_product_ids: [1] }] }, () => {})`);
    await till.page.locator('.bundle .tile').waitFor();
    const tile = await middleOf('.bundle .tile');
    for (let touches = 0; touches < 5; touches++) await touchPoint(tile);
    const minus = await middleOf('.bundle-count');
    const bundleCounts = () => till.page.locator('.bundle-count').allTextContents();
    for (let touches = 0; touches < 3; touches++) await touchPoint(minus);
    expect(await bundleCounts()).toEqual(['×2']);
    // The last touch finds no button, and must not hit the product behind it.
    for (let touches = 0; touches < 3; touches++) await touchPoint(minus);
    // Five were added and three removed before, so two touches take the count from 2 to 0. If the
    // third one reached the product behind, a count of ×1 would be back.
    expect(await bundleCounts()).toEqual([]);
  });

  test.each([
    [1, 3],
    // The second touch deletes nothing, because it may be half of a double touch. A third one shows that it
    // was a touch of its own. Then both delete a line.
    [2, 3],
    [3, 1],
    [4, 0],
  ])('touches the delete button %i times quickly, and %i of 4 lines stay', async (touches, left) => {
    // Copies the one line to four with the ids 1 to 4 and selects the last of them.
    await till.run(`${resetScript.replace('; hits.length = 0', '')};
      cart = [1, 2, 3, 4].map((id) => ({ ...cart[0], product_id: id })); selectedIndex = 3; renderCart()`);
    await till.press('Shift');
    const key = await middleOf('[onclick^="deleteSelected"]');
    for (let touched = 0; touched < touches; touched++) await touchPoint(key);
    expect(await till.run('cart.length')).toBe(left);
  });

  test('presses a button where the last button was, although the system reports a double click', async () => {
    await till.run(
      `${resetScript.replace('; hits.length = 0', '')}; quickProductsModal.classList.add('show')`,
    );
    const corner = await middleOf('#quickApplyBtn');
    await till.press('Shift');
    await touchPoint(corner);
    // The first touch has closed the quick products window. After 400 ms on the page's clock the
    // next one counts as separate and reaches the button below, which opens the payment window.
    await till.pass(400);
    await touchPoint(corner);
    expect(await till.openWindows()).toEqual(['paymentModal']);
  });

  describe('types with two thumbs', () => {
    const points: { x: number; y: number; id: number }[] = [];
    // `touchStart` names all fingers on the screen, `touchEnd` the finger that leaves it.
    const sendTouch = (type: 'touchStart' | 'touchEnd', ...fingers: number[]) =>
      finger.send('Input.dispatchTouchEvent', { type, touchPoints: fingers.map((at) => points[at]!) });

    beforeEach(async () => {
      await till.run(`${resetScript.replace('; hits.length = 0', '')}; openPaymentModal()`);
      // The index is also the id of the finger: 0 touches digit 1, 1 touches 5, 2 touches 9 and 3
      // touches 0.
      for (const [id, digit] of [1, 5, 9, 0].entries())
        points[id] = { ...(await middleOf(`#paymentNumpad [data-key="${digit}"]`)), id };
    });

    test('and each digit counts, even if one thumb comes down before the other one is up', async () => {
      await sendTouch('touchStart', 0);
      await sendTouch('touchStart', 0, 1);
      await sendTouch('touchEnd', 0);
      await sendTouch('touchStart', 1, 2);
      await sendTouch('touchEnd', 1);
      // Finger 2 is the last one down, and the empty list lifts it.
      await sendTouch('touchEnd');
      await touchPoint(points[3]!);
      expect(await till.value('receivedInput')).toBe('1590');
    });

    test('and the digits keep their order, even if a busy page gets the click of the first touch late', async () => {
      // Blocks the page for 300 ms between the lift of the first finger and its click, once.
      await till.run(`addEventListener('pointerup', () => {
        for (const end = realTime() + 300; realTime() < end; );
      }, { once: true })`);
      // The commands go out in this order without waiting for each other. If each were awaited,
      // the blocked page would hold up the next touch and nothing would pile up.
      await Promise.all([
        sendTouch('touchStart', 0),
        sendTouch('touchEnd'),
        sendTouch('touchStart', 1),
        sendTouch('touchStart', 1, 2),
        sendTouch('touchEnd', 1),
        sendTouch('touchEnd'),
        sendTouch('touchStart', 3),
        sendTouch('touchEnd'),
      ]);
      await expect.poll(() => till.value('receivedInput')).toBe('1590');
    });
  });

  test('chooses a quick product by a double touch, but a double touch on its group chooses no product', async () => {
    const goods = { items: [{ id: 1, name: 'Булка', price: 100 }] };
    await till.page.route('**/api/pos/quick-products?*', (route) =>
      route.fulfill({
        json: route.request().url().includes('category')
          ? goods
          : { type: 'categories', items: [{ id: 1, name: 'Выпечка' }] },
      }),
    );
    await till.run(`${resetScript.replace('; hits.length = 0', '')}; openQuickProductsModal()`);
    await till.press('Shift');
    const group = await middleOf('.quick-group');
    await touchPoint(group);
    await till.page.locator('.quick-product').waitFor();
    // A product now lies where the group was, so this second half lands on it and must not choose
    // it.
    await touchPoint(group);
    expect(await till.text('quickApplyBtn')).toBe('ОК');
    await till.pass(400);
    await touchPoint(group);
    // Inside the group the two quick touches count as one choice. If both counted singly, the
    // second would take the first back, as the touch after the pause does below.
    await touchPoint(group);
    expect(await till.text('quickApplyBtn')).toBe('Добавить (1)');
    await till.pass(400);
    await touchPoint(group);
    expect(await till.text('quickApplyBtn')).toBe('ОК');
  });
});
