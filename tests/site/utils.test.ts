/*
 * Tests the shared page functions on bare pages: formatting, search, filters, dropdowns, notices,
 * loaders and the menu. Tests call the global functions by script or through small pieces of
 * markup, then read the resulting text, classes and styles. Delays are checked by moving the
 * page's stopped clock to just before a limit and then up to it. The expected values therefore fix
 * the exact delays that the scripts use.
 */
import { expect, test } from 'vitest';
import { useSite } from './site.ts';

const site = useSite();

/**
 * Stands in for the list loader and only notes the target's id and the address. It must be in the
 * page before the site's scripts.
 */
const LOADER_SCRIPT =
  '<script>loads = []; partialLoader = { load: (address, { id }) => loads.push(id + " " + address) }</script>';
const takeLoadedAddresses = () => site.run<string[]>('loads.splice(0).map(decodeURI)');

test('numbers, money, weights and text are formatted', async () => {
  await site.openTestPage();
  // Halves are rounded away from zero on the decimal value: 1.005 gives 1.01 although its binary
  // value is slightly smaller, and -2.5 gives -3, where Math.round would give -2. A result of zero
  // has no minus sign, and text that is only partly a number counts as 0, unlike with parseFloat.
  // A unit must match as a whole, in either case and with or without a dot.
  const cases = {
    'formatNumber(1234567)': '1 234 567',
    "formatNumber('1000.50', 2)": '1 000.50',
    'formatNumber(1.005, 2)': '1.01',
    'formatNumber(-2.5)': '-3',
    'formatNumber(-0.2)': '0',
    "formatNumber('12abc', 2)": '0',
    'formatMoney(1499.5)': '1 500 ₸',
    'formatMoneyAdaptive(1000)': '1 000',
    'formatMoneyAdaptive(1000.5, true)': '1 000.50 ₸',
    'formatMoneyAdaptive(null, true)': '0',
    'formatWeight(12.3456)': '12.346',
    'formatWeight(1000.5)': '1 000.5',
    'formatWeight(0.0004)': '0',
    'escapeHtml(`<a b="c">&\u00a0`)': '&lt;a b="c"&gt;&amp;&nbsp;',
    'escapeHtml(null)': '',
    "['КГ', 'мл.', 'шт.', 'кгм', null].map(isWeightUnit).join()": 'true,true,false,false,false',
  };
  for (const [call, result] of Object.entries(cases))
    expect([call, await site.run(call)]).toEqual([call, result]);
});

test('a search waits until typing stops and needs two letters, and a new search replaces a waiting one', async () => {
  const searchHandler = `oninput="handleSearchInput(this, { targetId: 'list' })"`;
  await site.openTestPage(`${LOADER_SCRIPT}<div id="list"></div>
    <p><input id="one" class="search-input" data-search-url="/goods?page=3&kind=a" ${searchHandler}>
      <i class="search-clear-btn hidden"></i></p>
    <p><input id="two" data-partial-get="/other" data-search-url="/unused" ${searchHandler}></p>
    <p class="search-badge hidden"><b class="search-badge-text"></b></p>`);
  const countHidden = () => site.page.locator('.hidden').count();
  // One letter is too short, so even the full 300 ms bring no request.
  await site.page.fill('#one', 'м');
  await site.advanceClock(300);
  await site.page.fill('#one', 'мо');
  // One millisecond before "мо" would be searched, another letter starts the wait again. Only
  // "мол" is ever sent.
  await site.advanceClock(299);
  await site.page.fill('#one', 'мол');
  await site.advanceClock(299);
  expect(await takeLoadedAddresses()).toEqual([]);
  await site.advanceClock(1);
  // A new search goes back to page 1, while the other parameters of the address stay.
  expect(await takeLoadedAddresses()).toEqual(['list /goods?page=1&kind=a&search=мол']);
  expect([await site.texts('.search-badge-text'), await countHidden()]).toEqual([['мол'], 0]);

  await site.page.fill('#one', 'молоко');
  // Both fields share one wait, so typing here drops the search for "молоко". This field has two
  // addresses, and data-partial-get is the one used.
  await site.page.fill('#two', 'чай');
  await site.advanceClock(300);
  expect(await takeLoadedAddresses()).toEqual(['list /other?search=чай&page=1']);

  // An empty search is sent although it has fewer than two letters, because the full list has to
  // return. The clear button and the badge are hidden again, which makes the 2.
  await site.run("clearSearch(null, { targetId: 'list' })");
  await site.advanceClock(300);
  expect([await takeLoadedAddresses(), await countHidden()]).toEqual([
    ['list /goods?page=1&kind=a&search='],
    2,
  ]);
});

test('without a list to load into, another page size loads the whole page', async () => {
  await site.openTestPage(LOADER_SCRIPT);
  await site.run('changePageSize(50)');
  await site.page.waitForURL('**/bare?per_page=50&page=1');
});

test('each filter has one chip with plain text, and the date chip follows its fields', async () => {
  await site.openTestPage(`<div id="filter-chips"></div><input id="date-to" value="2026-03-08">
    <script>heard = []; onFilterRemove = (name) => heard.push(name); wipe = () => heard.push('wipe')</script>`);
  // A second chip for the same filter is ignored, so the first text stays. The date chip is
  // different: its second call must take effect, because the click below has to reach `wipe`.
  await site.run(`addFilterChip('filter-chips', '<b>Чай', 'kind'); addFilterChip('filter-chips', 'Кофе', 'kind');
    updateDateFilterChip(); updateDateFilterChip({ clearCallback: 'wipe' })`);
  expect(await site.texts('.filter-chip')).toEqual(['<b>Чай', 'По 08.03.2026, 00:00']);
  await site.page.click('[data-filter=kind] button');
  await site.page.click('[data-filter=date] button');
  // There is no field with this id, so no date is left to show and no chip may remain.
  await site.run("updateDateFilterChip({ toId: 'none' })");
  expect([await site.run('heard'), await site.texts('.filter-chip')]).toEqual([['kind', 'wipe'], []]);
});

test('only one dropdown is open at a time, and it closes on a click outside or Escape', async () => {
  // The "!" is only on the button, so the selector "text=a!" can't match the menu, which has the
  // plain id as its text.
  const dropdownMarkup = (id: string) =>
    `<span class="dropdown"><button onclick="toggleDropdown('${id}', event)">${id}!</button><span class="dropdown-menu" id="${id}">${id}</span></span>`;
  await site.openTestPage(dropdownMarkup('a') + dropdownMarkup('b'));
  // Each step continues from the state the last one left. Opening b closes a, and a click inside
  // b's own menu leaves it open.
  const steps: [() => Promise<void>, string[]][] = [
    [() => site.page.click('text=a!'), ['a']],
    [() => site.page.click('text=b!'), ['b']],
    [() => site.page.click('#b'), ['b']],
    [() => site.page.mouse.click(500, 500), []],
    [() => site.page.click('text=a!'), ['a']],
    [() => site.page.keyboard.press('Escape'), []],
  ];
  for (const [step, open] of steps) {
    await step();
    expect(await site.texts('.show')).toEqual(open);
  }
});

test('notices show plain text, at most five at the same time, never overlap, and disappear in time', async () => {
  await site.openTestPage();
  const shownNotices = () =>
    site.run(
      "[...document.querySelectorAll('.toast-notification')].map((t) => t.textContent + ' ' + t.style.bottom)",
    );
  await site.run(
    "for (const text of ['a', 'b', 'c', 'd', 'e']) showToast(text); void showToast('<i>', 'odd', 1000)",
  );
  // Notices stand 60 px apart from 20 px upwards. The sixth pushes out the oldest, "a", and the
  // others keep their places.
  expect(await shownNotices()).toEqual(['b 80px', 'c 140px', 'd 200px', 'e 260px', '<i> 320px']);
  // This pushes out "b" and takes the lowest free place, the 20 px that "a" left.
  await site.run("void showToast('g')");
  await site.advanceClock(1299);
  expect(await shownNotices()).toEqual(['c 140px', 'd 200px', 'e 260px', '<i> 320px', 'g 20px']);
  // The notice shown for 1000 ms leaves the page 300 ms after its time is up, at 1300 ms. The
  // click then closes the first one left, "c".
  await site.advanceClock(1);
  await site.page.click('.toast-close');
  expect(await shownNotices()).toEqual(['d 200px', 'e 260px', 'g 20px']);
});

test('an area has only one loader, and a button gets its content back', async () => {
  await site.openTestPage('<div id="area"></div><button id="key"><b>Да</b></button>');
  // A selector that matches nothing is ignored. The area can be given as a selector or as an
  // element, and the second call replaces the loader that says "Раз".
  await site.run("showLoader('#none'); showLoader('#area', 'Раз'); void showLoader(area)");
  expect([await site.texts('.loader-overlay'), await site.run('area.style.position')]).toEqual([
    ['Загрузка...'],
    'relative',
  ]);
  const runOnButton = (call: string) =>
    site.run(`${call}, [key.disabled, key.textContent, key.children[0]?.localName]`);
  expect(await runOnButton("showButtonLoader('#key', 'Ждём')")).toEqual([true, ' Ждём', 'span']);
  expect(await runOnButton('hideButtonLoader(key)')).toEqual([false, 'Да', 'b']);
  // The saved content was already used by the call before, so the button falls back to "OK".
  expect(await runOnButton('hideButtonLoader(key)')).toEqual([false, 'OK', undefined]);
});

test('on a narrow screen only one submenu is open, and the overlay stays for a moment after the menu has closed', async () => {
  // 992 is the widest screen that still gets the narrow menu. At 993, further down, the same link
  // is simply followed and opens no submenu.
  await site.page.setViewportSize({ width: 992, height: 700 });
  const menuItemMarkup = (id: string) =>
    `<div class="has-submenu" id="${id}"><a class="menu-link" href="#${id}">${id}</a><p class="submenu"><a href="#in">in</a></p></div>`;
  await site.openTestPage(`<button id="burgerMenuBtn">menu</button><div id="navOverlay"></div>
    <nav class="main-nav" id="menu"><button class="main-nav-close">x</button>${menuItemMarkup('a')}${menuItemMarkup('b')}</nav>`);
  // Lists the ids of open elements in document order, then the address hash, which shows whether a
  // link was followed.
  const menuState = () =>
    site.run(
      "[...document.querySelectorAll('.open, .show, .submenu-open')].map(({ id }) => id).join() + location.hash",
    );
  for (const key of ['#burgerMenuBtn', '#a .menu-link', '#b .menu-link']) await site.page.click(key);
  expect(await menuState()).toBe('navOverlay,menu,b');
  await site.page.click('.main-nav-close');
  // The menu closes at once, but the overlay stays for 220 ms. One millisecond before that it is
  // still there.
  await site.advanceClock(219);
  expect(await menuState()).toBe('navOverlay');
  // The menu opens again while the overlay is still waiting to go. That old wait must not remove
  // it, even after a full second.
  await site.page.click('#burgerMenuBtn');
  await site.advanceClock(1000);
  expect(await menuState()).toBe('navOverlay,menu');
  await site.page.click('#a .submenu a');
  // A followed link closes the menu after 150 ms, and the overlay needs its 220 ms after that.
  await site.advanceClock(150 + 220);
  expect(await menuState()).toBe('#in');

  await site.page.setViewportSize({ width: 993, height: 700 });
  await site.page.click('#b .menu-link');
  expect(await menuState()).toBe('#b');
});
