/** An update never interrupts a cashier who serves a customer, and never starts while sales are unsent. */
import { afterEach, expect, test } from 'vitest';
import type { Edition, Till, TillOptions } from './till.ts';
import { useTills } from './use-tills.ts';

const tills = useTills();
/**
 * `openTill` replaces this value, so the helpers below act on the page that was opened last.
 */
let till: Till;
afterEach(() => expect(till.errors).toEqual([]));

const MINUTE_MS = 60_000;
/**
 * The download request must pass on the address, the size and `sha256` in this order. The size
 * also appears in the window: 88,700,000 / 1,048,576 = 84.6 MB. The tags in `changelog` show
 * whether the window treats it as text or as markup.
 */
const updateOffer = {
  hasUpdate: true,
  currentVersion: '3.1.4',
  latestVersion: '3.2.0',
  downloadUrl: 'https://x.example/T.exe',
  size: 88_700_000,
  sha256: 'ab',
  changelog: '<b>Новое</b>',
};
/**
 * With this answer the window offers the installation at once, and `installerPath` is what
 * `runInstaller` must receive.
 */
const downloadedUpdate = {
  checkForAppUpdates: { ...updateOffer, alreadyDownloaded: true, installerPath: 'T.exe' },
};
const unsentCountScript = (total: number) => `hostAnswers.getAllUnsyncedCounts = { total: ${total} }`;
/** The host answers this method only when the test calls `answer(…)`. */
const delayAnswerScript = (method: string) =>
  `void (hostAnswers.${method} = new Promise((go) => { window.answer = go }))`;

/**
 * The host answers of a test are spread last, so they replace the default offer. A test that
 * passes none gets an update that still has to be downloaded.
 */
async function openTill(edition: Edition, options: TillOptions = {}): Promise<void> {
  till = await tills.open(edition, {
    ...options,
    host: { checkForAppUpdates: updateOffer, ...options.host },
  });
  // The spy records calls from here on, so it must be in place before a test causes the events
  // that it reads with `trackedEvents`.
  await till.spy('posDebugTrack');
  // These pages have no server, and show notices about that. Wait until the notices have disappeared.
  await till.pass(6000);
}

async function pressButton(name: string): Promise<void> {
  // Two touches with a key between them are no double touch.
  await till.press('Shift');
  // Playwright matches a part of the name, and the click fails if several buttons match. The
  // search stays inside the update window, so buttons elsewhere on the page don't count.
  await till.page.locator('#updateModal').getByRole('button', { name }).click();
}

const windowText = () => till.text('updateModalBody');
const buttonTexts = () => till.page.locator('#updateModalButtons button').allTextContents();
/**
 * The event name is the second argument of the recorded call and its details are the third.
 */
const trackedEvents = async (event: string) =>
  (await till.spied('posDebugTrack')).filter(([, name]) => name === event).map(([, , details]) => details);

test('a download in the background opens no window, and its end is reported only with an empty receipt', async () => {
  await openTill('offline');
  await till.run(delayAnswerScript('downloadUpdate'));
  await till.run('checkForAppUpdates()');
  // The tags are visible in the text, so the page has escaped the changelog instead of rendering
  // it.
  expect(await windowText()).toContain('<b>Новое</b>Размер: 84.6 MB');
  await pressButton('Скачать и установить');
  await till.push('download-progress', 64);
  await pressButton('Свернуть');
  // The download is still waiting for its answer. A second start must not reach the host, and the
  // window must come back with the 64% that was pushed before it was minimised.
  await till.run('checkForAppUpdates(); startDownload()');
  expect(await till.text('downloadPercent')).toBe('64%');
  expect(await till.hostCalls('downloadUpdate')).toEqual([[updateOffer.downloadUrl, updateOffer.size, 'ab']]);

  await till.press('Escape');
  // The receipt is filled in the same script before the answer, so the till never sees the
  // finished download with an empty receipt.
  await till.run(`cart = [{}]; answer({ success: true, path: 'T.exe' })`);
  await till.pass(MINUTE_MS);
  expect([await till.openWindows(), await till.toasts()]).toEqual([[], []]);
  await till.run('cart = []');
  await till.pass(MINUTE_MS);
  expect(await till.toasts()).toEqual(['Обновление скачано. Установка: "Доп. функции" → "Обновление"']);
  await till.run('checkForAppUpdates()');
  expect(await windowText()).toContain('Обновление скачано!');
  // The window was requested three times, but the host was asked once: the later requests showed
  // the running and then the finished download.
  expect(await till.hostCalls('checkForAppUpdates')).toHaveLength(1);
});

test('a late answer does not open the closed window again, and a browser offers no updates', async () => {
  await openTill('offline');
  // `void` drops the promise of the check, which stays pending until `answer` is called, so the
  // script leaves nothing to wait for.
  await till.run(`${delayAnswerScript('checkForAppUpdates')}; void checkForAppUpdates()`);
  await till.press('Escape');
  await till.run(`answer(${JSON.stringify(updateOffer)})`);
  expect(await till.openWindows()).toEqual([]);

  await openTill('browser');
  await till.run('checkForAppUpdates()');
  expect(await windowText()).toContain('Функция обновления недоступна в этом режиме');
});

test('the installer does not open while the receipt has goods or sales are unsent', async () => {
  await openTill('online', { host: downloadedUpdate });
  // The rows build on each other. The count of 3 unsent sales from the first row still holds in
  // the other two, so the second differs by its empty receipt and the third by the lost
  // connection, which removes the offer to send.
  const cases: [state: string, words: RegExp, keys: string[]][] = [
    [`cart = [{}]; ${unsentCountScript(3)}`, /корзине есть товары.*продажи \(3\)Обновление/, ['Понятно']],
    ['cart = []', /нельзя:есть неотправленные/, ['Отправить и установить', 'Понятно']],
    ['hostAnswers.getOnlineStatus = { online: false }', /Нет связи/, ['Понятно']],
  ];
  for (const [state, words, offered] of cases) {
    await till.run(`${state}; checkForAppUpdates()`);
    await pressButton('Установить сейчас');
    expect(await windowText()).toMatch(words);
    expect(await buttonTexts()).toEqual(offered);
  }
  expect(await till.hostCalls('runInstaller')).toEqual([]);
});

test('the installer opens after the sales were sent, unless the cashier has continued to work', async () => {
  await openTill('online', { host: downloadedUpdate });
  async function sendAndInstall(meanwhile: string): Promise<void> {
    await till.run(`${unsentCountScript(3)}; ${delayAnswerScript('forceSyncAll')}; checkForAppUpdates()`);
    await pressButton('Установить сейчас');
    await pressButton('Отправить и установить');
    // The state changes before the sending ends, as if the cashier had acted meanwhile. The answer
    // is the same empty object in every run, so the outcome depends on the state that the till
    // finds afterwards.
    await till.run(`${meanwhile}; answer({})`);
  }
  await sendAndInstall(unsentCountScript(2));
  expect(await windowText()).toContain('Не удалось отправить данные (осталось 2).');
  await sendAndInstall(`hostAnswers.getAllUnsyncedCounts = 'fails'`);
  expect(await windowText()).toContain('Не удалось отправить данные.');
  await sendAndInstall(`${unsentCountScript(0)}; cart = [{}]`);
  expect(await windowText()).toContain('в корзине есть товары');
  // Goods left from the previous step would also stop the installer, and the next step could not
  // show that closing the window is enough.
  await till.run('cart = []');
  await sendAndInstall(`${unsentCountScript(0)}; closeUpdateModal()`);
  expect(await till.hostCalls('runInstaller')).toEqual([]);

  await sendAndInstall(unsentCountScript(0));
  expect(await till.hostCalls('runInstaller')).toEqual([['T.exe']]);
  // The program is about to close, so a scan starts nothing new.
  await till.press('Escape');
  await till.scan('4870004110250');
  await till.pass(1000);
  expect(await buttonTexts()).toContain('Запускается...');
  expect([await till.openWindows(), await till.value('searchInput')]).toEqual([['updateModal'], '']);
  expect(till.asked.filter(({ path }) => /search|barcode/.test(path))).toEqual([]);
});

test('if the downloaded installer is missing, the till offers to download it again', async () => {
  await openTill('offline', {
    host: { ...downloadedUpdate, runInstaller: { success: false, error: 'Нет файла' } },
  });
  await till.run('checkForAppUpdates()');
  await pressButton('Установить сейчас');
  expect(await windowText()).toContain('Нет файла');
  // The host no longer reports a downloaded file, so the retry must ask it again to arrive at the
  // download button.
  await till.run(`hostAnswers.checkForAppUpdates = ${JSON.stringify(updateOffer)}`);
  await pressButton('Повторить');
  expect(await buttonTexts()).toContain('Скачать и установить');
});

test('a new version is announced once in four hours, only with an empty receipt, and not while it is postponed', async () => {
  await openTill('offline');
  // The clock moves `after` plus 11 seconds before the push. By then the previous notice has gone,
  // so a repeated version gives `false`.
  const isVersionAnnounced = async (latestVersion: string, after = 0) => {
    await till.page.clock.fastForward(after + 11_000);
    await till.push('update-available', { latestVersion });
    return (await till.toasts()).some((toast) => toast.startsWith(`Доступно обновление ${latestVersion}!`));
  };
  expect([
    await isVersionAnnounced('3.2.0'),
    await isVersionAnnounced('3.2.0'),
    await isVersionAnnounced('3.2.1'),
  ]).toEqual([true, false, true]);
  // 240 minutes and 11 seconds is just over the four hours.
  expect(await isVersionAnnounced('3.2.1', 240 * MINUTE_MS)).toBe(true);

  await till.run('checkForAppUpdates()');
  await pressButton('Не напоминать сегодня');
  // The postponement also covers a newer version, but the badge stays visible.
  expect([await isVersionAnnounced('3.3.0', 715 * MINUTE_MS), await till.isShown('updateBadge')]).toEqual([
    false,
    true,
  ]);
  await till.run('cart = [{}]');
  // About 720 minutes have now passed since the postponement, and the goods in the receipt hold
  // the notice back.
  expect(await isVersionAnnounced('3.3.0', 5 * MINUTE_MS)).toBe(false);
  await till.run('cart = []');
  await till.pass(2 * MINUTE_MS);
  // No new push was needed after the receipt became empty: the till kept the version and announced
  // it within two minutes.
  expect((await trackedEvents('pos.update.notified')).at(-1)).toEqual({ latest_version: '3.3.0' });
});

test('the till looks for updates after its start, once after several short outages, and every hour while online', async () => {
  await openTill('offline');
  const countUpdateChecks = async () => (await till.hostCalls('autoCheckUpdates')).length;
  expect(await countUpdateChecks()).toBe(1);
  // The three returns come 16 seconds apart and together add one check, from 1 to 2.
  for (let returns = 0; returns < 3; returns++) {
    await till.push('online-status-changed', { online: true });
    await till.pass(16_000);
  }
  expect(await countUpdateChecks()).toBe(2);
  await till.page.clock.fastForward(61 * MINUTE_MS);
  expect(await countUpdateChecks()).toBe(3);
  await till.run('hostAnswers.getOnlineStatus = { online: false }');
  await till.page.clock.fastForward(61 * MINUTE_MS);
  expect(await countUpdateChecks()).toBe(3);
});

test('a required update can be postponed three times, and Escape does not count as one of them', async () => {
  // The spaces and the `-beta` suffix must be dropped. The parts must be compared as numbers,
  // because as text 3.10.1 would sort before 3.8.4.
  await openTill('online', {
    data: { POS_MIN_CASHIER_VERSION: ' 3.10.1 ' },
    host: { getAppVersion: '3.8.4-beta' },
  });
  expect(await windowText()).toMatch(/Ваша версия: 3\.8\.4Нужна не ниже: 3\.10\.1.*Отложено 0 из 3/);
  await till.press('Escape');
  // The first button still says 3, which proves that Escape used up nothing.
  for (const left of [3, 2, 1]) {
    await till.run('checkMinCashierVersion()');
    await pressButton(`Позже (осталось ${left})`);
  }
  await till.run('cart = [{}]; checkMinCashierVersion()');
  expect(await till.openWindows()).toEqual([]);
  await till.run('cart = []');
  await till.pass(MINUTE_MS);
  expect(await windowText()).toContain('Отсрочки закончились');
  expect(await buttonTexts()).toEqual(['Обновить сейчас']);
  await pressButton('Обновить сейчас');
  expect(await buttonTexts()).toEqual(['Скачать и установить']);

  // Without its suffix this version equals the minimum, which is enough: no window opens, and the
  // stored count of postponements is removed.
  await till.run(`closeUpdateModal(); hostAnswers.getAppVersion = '3.10.1-beta'; checkMinCashierVersion()`);
  expect([await till.openWindows(), await till.run('localStorage.posMinVerDeferrals')]).toEqual([
    [],
    undefined,
  ]);
});
