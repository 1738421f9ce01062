/** A shift is closed once, even if answers get lost, and does not open again by itself. */
import { describe, expect, test } from 'vitest';
import { type Client, createClient } from '../../practice-shop/client.ts';
import type { Settings } from '../../practice-shop/settings.ts';
import { line } from './goods.ts';
import type { ShiftTill } from './shift-till.ts';
import { useShiftTills } from './use-tills.ts';

const tills = useShiftTills();

const CURRENT_SHIFT_PATH = '/api/shift/current';
const CLOSE_SHIFT_PATH = '/api/shift/close';
const parkedReceipt = { items: [{ product_id: 1, quantity: 1, price: 480 }] };
const CLEANUP_METHODS = ['clearSyncedSales', 'clearLastOnlineCashier', 'closeLocalShift'];

/** Opens a shift with 15 200 ₸ in the drawer. */
async function openShiftWithCash(_: unknown, cashier: Client): Promise<void> {
  await cashier.post('/api/shift/open');
  await cashier.post('/api/shift/cash-in', { amount: 15_200, comment: 'Размен' });
}

async function openCloseWizard(
  options: { desktop?: boolean; settings?: Partial<Settings> } = {},
): Promise<ShiftTill> {
  const till = await tills.open({ desktop: true, before: openShiftWithCash, ...options });
  await till.until('currentShift?.id === 1');
  await till.page.click('#shiftTab');
  await till.until(`closeShiftModal.classList.contains('show')`);
  return till;
}

/** Opens the wizard and types the counted sum, so that only the last button is left to press. */
async function openWizardAndTypeCash(desktop = true): Promise<ShiftTill> {
  const till = await openCloseWizard({ desktop, settings: { pos_skip_salary_step: true } });
  await till.page.keyboard.type('15200');
  return till;
}

const calledMethods = async (till: ShiftTill, names: string[]) =>
  (await till.run<unknown[][]>('calls'))
    .map(([name]) => name as string)
    .filter((name) => names.includes(name));

test('a shift ends with the salary, the counted banknotes, the sums, the printed report and the exit', async () => {
  const till = await openCloseWizard();
  for (const key of '5000') await till.page.click(`#salaryNumpad .number-key:text-is("${key}")`);
  await till.page.dblclick('#salaryNextBtn');
  await till.until(`document.getElementById('shiftStep-count').classList.contains('active')`);
  expect(till.sent('/api/shift/cash-out', 'POST')).toBe(1);
  await till.page.click('text=КУПЮРЫ');
  await till.page.keyboard.press('Enter');
  await till.page.keyboard.press('Enter');
  await till.page.keyboard.type('2');
  expect(await till.text('billsGrandTotal')).toBe('10 000 ₸');
  // Neither Enter nor Tab closes the shift.
  await till.page.keyboard.press('Tab');
  expect(await till.openWindows()).toEqual(['closeShiftModal']);

  await till.page.dblclick('#closeShiftBtn');
  await till.until(`shiftReceiptModal.classList.contains('show')`);
  expect(till.sent(CLOSE_SHIFT_PATH, 'POST')).toBe(1);
  expect(till.shifts()).toEqual([
    expect.objectContaining({ closing_cash: 10_000, bill_counts: '{"5000":2}' }),
  ]);
  expect(await till.text('receiptDiscrepancy')).toBe('-200 ₸');
  expect(await till.text('scStatusWarn')).toMatch(/^Недостача/);
  expect(await calledMethods(till, [...CLEANUP_METHODS, 'printReceipt'])).toEqual([
    ...CLEANUP_METHODS,
    'printReceipt',
  ]);
  const [[paper]] = (await till.hostCalls('printReceipt')) as [[{ html: string }]];
  const read = paper.html
    .replace(/<[^>]*>/g, '')
    .replaceAll('\u00a0', ' ')
    .split('\n');
  expect(read).toEqual(
    expect.arrayContaining([
      'Кассир: Айгерим Сулейменова',
      'Касса: Касса 1',
      expect.stringMatching(/^Открытие: \d\d\./),
      expect.stringMatching(/^Закрытие: \d\d\./),
      'Внесения: +15 200 ₸',
      'Изъятия: -5 000 ₸',
      'Ожидалось: 10 200 ₸',
      'В кассе (факт): 10 000 ₸',
      'НЕДОСТАЧА: -200 ₸',
    ]),
  );

  // Neither timers nor new checks may open the shift again.
  await till.page.keyboard.press('Escape');
  await till.run('checkCurrentShift()');
  await till.pass(300_000);
  expect(await till.run('currentShift')).toBe(null);
  expect(await till.openWindows()).toEqual(['shiftReceiptModal']);
  expect(till.shifts()).toHaveLength(1);

  await till.page.click('#scExitAppBtn');
  await till.until(`calls.some(([name]) => name === 'exitApp')`);
  expect(till.sent('/api/session/logout', 'POST')).toBe(1);
  expect((await calledMethods(till, ['logout', 'exitApp'])).at(-1)).toBe('exitApp');
});

test('a browser prints the report through its dialog, and has only one button to leave the page', async () => {
  const till = await openWizardAndTypeCash(false);
  // Some servers send their sums as texts.
  await till.page.route(`**${CLOSE_SHIFT_PATH}`, async (route) => {
    const response = await route.fetch();
    const body = (await response.text()).replace('"cash_difference":0', '"cash_difference":"0.00"');
    await route.fulfill({ response, body });
  });
  await till.page.click('#closeShiftBtn');
  await till.until(`document.querySelector('.print-frame')?.contentDocument?.title === 'Закрытие смены'`);
  expect([await till.isShown('scStatusOk'), await till.isShown('scStatusWarn')]).toEqual([true, false]);
  await till.until(`!document.querySelector('.print-frame')`, 500);
  expect(await till.isShown('scExitAppBtn')).toBe(false);
  await till.page.click('#scToCashiersBtn >> text=Выйти из кассы');
  await till.page.waitForURL('**/login');
  expect(till.sent('/api/session/logout', 'POST')).toBe(0);
});

test('the window of the closed shift stays while its report is printed, and until the page is really left', async () => {
  const till = await openWizardAndTypeCash();
  await till.run('hostAnswers.printReceipt = new Promise((answer) => (window.endPrint = answer)); 0');
  await till.page.click('#closeShiftBtn');
  await till.until(`shiftReceiptModal.classList.contains('show')`);
  // The first try to leave the page fails.
  await till.page.route(`${till.shop.url}/logout`, (route) => route.fulfill({ status: 204 }), { times: 1 });
  for (const attempt of [1, 2]) {
    for (const _ of ['a press', 'an impatient one']) {
      await till.pass(500);
      await till.page.click('#scToCashiersBtn');
    }
    await till.pass(1000);
    expect(await till.openWindows()).toEqual(['shiftReceiptModal']);
    expect(await till.toasts()).toContain('Чек ещё печатается — подождите');
    expect(till.sent('/api/session/logout', 'POST')).toBe(attempt);
    if (attempt === 1) await till.pass(15_000);
  }
  await till.run('endPrint({ success: true })');
  await till.page.waitForURL('**/login');
});

test.each([
  ['before', ['#scToCashiersBtn', '#scExitAppBtn']],
  ['after', ['#scExitAppBtn', '#scToCashiersBtn']],
])('the program closes even if the cashier has pressed the other button %s', async (_, buttons) => {
  const till = await openWizardAndTypeCash();
  await till.run('hostAnswers.printReceipt = new Promise((answer) => (window.endPrint = answer)); 0');
  await till.page.click('#closeShiftBtn');
  await till.until(`shiftReceiptModal.classList.contains('show')`);
  for (const button of buttons) {
    await till.pass(500);
    await till.page.click(button);
  }
  await till.run('endPrint({ success: true })');
  await till.until(`calls.some(([name]) => name === 'exitApp')`);
  await till.pass(15_000);
  expect(new URL(till.page.url()).pathname).toBe('/pos');
});

test("if the program can't close itself, it opens the cashier page without a session", async () => {
  const till = await openWizardAndTypeCash();
  await till.run(`hostAnswers.exitApp = hostAnswers.logout = hostAnswers.clearSyncedSales = 'fails'`);
  await till.page.click('#closeShiftBtn');
  await till.until(`shiftReceiptModal.classList.contains('show')`);
  expect(await calledMethods(till, CLEANUP_METHODS)).toEqual(CLEANUP_METHODS);
  await till.page.click('#scExitAppBtn');
  await till.page.waitForURL('**/login');
});

describe('the answer to the closing request gets lost', () => {
  test.each(['lost-answer', 'cut-body', 'not-json', 'head-only'] as const)(
    'the till finds out that the shift is closed: %s',
    async (fault) => {
      const till = await openWizardAndTypeCash();
      till.shop.misbehave({ path: CLOSE_SHIFT_PATH, fault });
      await till.page.click('#closeShiftBtn');
      await till.until(`said.includes('Смена успешно закрыта')`, 1000);
      expect(await calledMethods(till, CLEANUP_METHODS)).toEqual(CLEANUP_METHODS);
      expect(await till.run('currentShift')).toBe(null);
      await till.until(`location.pathname === '/login'`, 1000);
      expect(till.sent('/api/session/logout', 'POST')).toBe(1);
      expect(till.shifts()).toHaveLength(1);
    },
  );

  test("a browser returns to the administrator's session, even if the answer to that request is lost, too", async () => {
    const till = await openWizardAndTypeCash(false);
    till.shop.misbehave({ path: CLOSE_SHIFT_PATH, fault: 'lost-answer' });
    till.shop.misbehave({ path: '/pos/cashier-logout', fault: 'silence' });
    await till.page.click('#closeShiftBtn');
    await till.until(`location.pathname === '/login'`, 1000);
    expect(till.sent('/pos/cashier-logout', 'POST')).toBe(1);
  });

  test("and the shop can't be reached: the till finds out the result when the shop answers again", async () => {
    const till = await openWizardAndTypeCash();
    till.shop.misbehave({ path: CLOSE_SHIFT_PATH, fault: 'lost-answer' });
    till.shop.misbehave({ path: CURRENT_SHIFT_PATH, fault: 'html-502' });
    await till.page.click('#closeShiftBtn');
    await till.until(`said.includes('Ошибка сервера')`);
    expect(await till.openWindows()).toEqual(['closeShiftModal']);
    expect(await till.run('currentShift.id')).toBe(1);

    till.shop.behave();
    await till.until(`said.includes('Смена успешно закрыта')`, 1000);
    expect(till.shifts()).toHaveLength(1);
  });

  test('and the cashier presses the button again: the till reports the closed shift', async () => {
    const till = await openWizardAndTypeCash();
    till.shop.misbehave({ path: CLOSE_SHIFT_PATH, fault: 'lost-answer' });
    till.shop.misbehave({ path: CURRENT_SHIFT_PATH, fault: 'html-502' });
    await till.page.click('#closeShiftBtn');
    await till.until(`said.includes('Ошибка сервера')`);
    till.shop.behave();
    await till.page.click('#closeShiftBtn');
    await till.until(`said.includes('Смена успешно закрыта')`);
  });

  test('or the request itself is lost: the shift is still open, and a second press closes it', async () => {
    const till = await openWizardAndTypeCash();
    till.shop.misbehave({ path: CLOSE_SHIFT_PATH, fault: 'silence', times: 1 });
    await till.page.click('#closeShiftBtn');
    await till.until('_shiftLockActive');
    await till.press('F5');
    expect(await till.said()).toEqual(['Смена закрывается — дождитесь ответа']);
    await till.until(`said.includes('Время ожидания истекло. Попробуйте ещё раз.')`, 5000);
    expect(await till.said()).toContain('Сервер долго отвечает, проверяем статус смены...');
    expect(await till.text('closeShiftBtn')).toBe('СДАТЬ СМЕНУ');
    await till.page.click('#closeShiftBtn');
    await till.until(`shiftReceiptModal.classList.contains('show')`);
  });
});

test.each([
  [
    'that starts before and is answered afterwards',
    { path: CURRENT_SHIFT_PATH, fault: 'slow', delay: 500, times: 1 },
  ],
  ['that is answered before the closing request', { path: CLOSE_SHIFT_PATH, fault: 'slow', delay: 1500 }],
] as const)(
  'when a shift is closed, a check %s neither brings it back nor opens a new one',
  async (_, slow) => {
    const till = await openWizardAndTypeCash();
    till.shop.misbehave(slow);
    if (slow.path === CURRENT_SHIFT_PATH) await till.run('void checkCurrentShift()');
    await till.page.click('#closeShiftBtn');
    await expect.poll(() => till.shifts()[0]!.closed_at).toBeTruthy();
    if (slow.path === CLOSE_SHIFT_PATH) {
      await till.run('checkCurrentShift()');
      expect(await till.openWindows()).toEqual(['closeShiftModal']);
    }
    await till.until(`shiftReceiptModal.classList.contains('show')`);
    await till.run('checkCurrentShift()');
    await till.pass(300_000);
    expect(await till.run('currentShift')).toBe(null);
    expect(await till.openWindows()).toEqual(['shiftReceiptModal']);
    expect(till.shifts()).toHaveLength(1);
  },
);

describe('in a browser another tab has signed in another cashier', () => {
  const OTHER_SHIFT_NOTICE =
    'Открыта смена другого кассира: Алия Нурпеисова. Обновите страницу, чтобы закрыть её.';

  async function signInAlia(till: ShiftTill): Promise<void> {
    const alia = createClient(till.shop, 2);
    const session = await alia.signIn(2);
    await alia.post('/api/shift/open');
    await till.page.context().addCookies([{ name: 'torvel_session', value: session, url: till.shop.url }]);
  }

  test.each<[string, () => Promise<ShiftTill>, string]>([
    ['before the count', () => tills.open({ before: openShiftWithCash }), '#shiftTab'],
    ['during the count', () => openWizardAndTypeCash(false), '#closeShiftBtn'],
  ])("%s: the till names the other cashier's shift and leaves it open", async (_, open, key) => {
    const till = await open();
    await signInAlia(till);
    await till.page.click(key);
    await till.until(`said.some((text) => text.startsWith('${OTHER_SHIFT_NOTICE}'))`);
    expect([till.sent(CLOSE_SHIFT_PATH, 'POST'), till.shifts().map(({ closed_at }) => closed_at)]).toEqual([
      0,
      [null, null],
    ]);
  });

  test("the cashier's own shift can be closed, even if the page knows it by another id", async () => {
    const till = await tills.open({ before: openShiftWithCash });
    await till.until('currentShift?.id === 1');
    await till.run('currentShift.id = 7');
    await till.page.click('#shiftTab');
    await till.until(`closeShiftModal.classList.contains('show')`);
  });
});

test.each([
  ['immediately', '0'],
  ['after the till has found it still open', 'checkCurrentShift({ quiet: true })'],
])(
  'if the till could not close the shift, but the office closes it %s, the next sale opens a new one',
  async (_, wait) => {
    const till = await openWizardAndTypeCash();
    till.shop.misbehave({ path: CLOSE_SHIFT_PATH, fault: 'refuse' });
    await till.page.click('#closeShiftBtn');
    await till.until(`said.includes('Ошибка сервера')`);
    await till.page.keyboard.press('Escape');
    await till.run(wait);
    till.shop.db.exec(`UPDATE shifts SET closed_at = '${new Date().toISOString()}'`);
    const sell = `cart = [${JSON.stringify(line(1))}]; renderCart(); openPaymentModal(); completeSale()`;
    await till.run(sell);
    await till.until(`said.at(-1).startsWith('Прежняя смена закрыта, касса открыла новую.')`);
    await till.run(sell);
    await till.until('cart.length === 0');
    expect(till.shop.db.prepare('SELECT shift_id FROM sales').all()).toEqual([{ shift_id: 2 }]);
  },
);

test('nothing can be sold while the till waits for the answer, even if the cashier has left the wizard', async () => {
  const till = await openWizardAndTypeCash();
  till.shop.misbehave({ path: CLOSE_SHIFT_PATH, fault: 'slow', delay: 1500 });
  await till.page.click('#closeShiftBtn');
  await expect.poll(() => till.shifts()[0]!.closed_at).toBeTruthy();
  await till.page.keyboard.press('Escape');
  expect(await till.openWindows()).toEqual([]);
  expect(await till.text('tillLock')).toBe('Закрытие смены...');
  await till.until(`shiftReceiptModal.classList.contains('show')`);
});

test('if the cashier leaves before the request is sent, the shift is not closed during the next sale', async () => {
  const till = await openWizardAndTypeCash();
  // On a slow connection the last check for parked receipts takes seconds.
  await till.run(`window.loadPendingReceipts = () => new Promise((resolve) => (window.answerHeld = resolve));
    void (window.closing = closeShift())`);
  await till.until('Boolean(window.answerHeld)');
  await till.page.keyboard.press('Escape');
  till.shop.misbehave({ path: '/api/pos/sale', fault: 'silence' });
  await till.run(
    `cart = [${JSON.stringify(line(1))}]; renderCart(); openPaymentModal(); void completeSale()`,
  );
  await till.run('answerHeld(); closing');
  expect([
    till.sent(CLOSE_SHIFT_PATH, 'POST'),
    await till.run('[isProcessingSale, _shiftLockActive]'),
  ]).toEqual([0, [true, false]]);
});

test('a scan does not press the button that the cashier has pressed before', async () => {
  const till = await openCloseWizard({ settings: { pos_skip_salary_step: true } });
  await till.page.click('#closeShiftBtn');
  await till.until('said.length > 0');
  expect(await till.said()).toEqual(['Введите фактическую сумму наличных в кассе']);
  await till.page.keyboard.type('4870004110251');
  await till.page.keyboard.press('Enter');
  await till.page.keyboard.press('Space');
  await till.pass(1000);
  expect(till.sent(CLOSE_SHIFT_PATH, 'POST')).toBe(0);
});

describe('the counted cash', () => {
  const selectBillScript = (denomination: number) =>
    `switchShiftTab('bills'); selectBillInput(${denomination})`;
  const showSumScript = `switchShiftTab('amount')`;

  // A step is a script, or digits to type.
  test.each([
    [
      'a sum filled in by the till follows the counted banknotes',
      [selectBillScript(10), '99', showSumScript, selectBillScript(500), '1', showSumScript],
      1490,
      '{"10":99,"500":1}',
    ],
    [
      'a typed sum stays after another count',
      [selectBillScript(10), '99', showSumScript, '5', selectBillScript(500), '1', showSumScript],
      5,
      '{"10":99,"500":1}',
    ],
    ['an empty drawer, typed as a sum', ['0'], 0, '{}'],
    ['an empty drawer, counted by banknotes', [selectBillScript(500), '0'], 0, '{"500":0}'],
  ])('is stored correctly: %s', async (_, steps, closing_cash, bill_counts) => {
    const till = await openCloseWizard({ settings: { pos_skip_salary_step: true } });
    for (const step of steps) await (/^\d/.test(step) ? till.type(step) : till.run(step));
    expect(await till.run(`closeShiftBtn.classList.contains('btn-inactive')`)).toBe(false);
    await till.page.click('#closeShiftBtn');
    await till.until(`shiftReceiptModal.classList.contains('show')`);
    expect(till.shifts()[0]).toMatchObject({ closing_cash, bill_counts });
  });

  test('the cashier is told if the drawer was empty, but the shop has entered the expected sum', async () => {
    const till = await openCloseWizard({ settings: { pos_skip_salary_step: true } });
    await till.page.route(`**${CLOSE_SHIFT_PATH}`, async (route) => {
      till.shop.change({ pos_auto_closing_cash: true });
      await route.continue();
    });
    await till.type('0');
    await till.page.click('#closeShiftBtn');
    await till.until('said.length > 0');
    expect(await till.said()).toEqual(['Вы сдали 0 ₸, но сервер записал 15 200 ₸. Сообщите администратору']);
    expect(await till.text('receiptClosingCash')).toBe('15 200 ₸');
  });

  test('is missing after a count was taken back, and a missing sum does not count as 0', async () => {
    const till = await openCloseWizard({ settings: { pos_skip_salary_step: true } });
    await till.run(
      `billStep(500, 1); ${showSumScript}; ${selectBillScript(500)}; billStep(500, -1); closeShift()`,
    );
    await till.run(`${showSumScript}; closeShift()`);
    expect(await till.said()).toEqual(Array(2).fill('Введите фактическую сумму наличных в кассе'));
    expect(till.sent(CLOSE_SHIFT_PATH, 'POST')).toBe(0);
  });
});

test('unsent sales and refunds prevent the closing of the shift, before the count and after it', async () => {
  const till = await tills.open({
    desktop: true,
    before: openShiftWithCash,
    settings: { pos_skip_salary_step: true },
  });
  await till.until('currentShift?.id === 1');
  const setUnsentCounts = (counts: object) =>
    till.run(`hostAnswers.getAllUnsyncedCounts = ${JSON.stringify(counts)}`);
  const unsentCases = [
    [{ sales: 1, refunds: 0 }, 'продаж: 1'],
    [{ sales: 0, refunds: 1 }, 'возвратов: 1'],
    [{ sales: 2, refunds: 2 }, 'продаж: 2, возвратов: 2'],
  ] as const;
  for (const [counts, text] of unsentCases) {
    await setUnsentCounts(counts);
    await till.run('showCloseShiftModal()');
    expect(await till.openWindows()).toEqual([]);
    expect((await till.said()).at(-1)).toContain(`данные: ${text}.`);
  }

  // The till counts the unsent records after the upload has ended, not while it runs.
  await till.run(`DesktopBridge.forceSyncAll = async () => {
    await fetch('/api/health');
    hostAnswers.getAllUnsyncedCounts = { sales: 0, refunds: 0 };
  }; showCloseShiftModal()`);
  expect(await till.openWindows()).toEqual(['closeShiftModal']);
  await till.type('15200');
  for (const [counts] of unsentCases) {
    await setUnsentCounts(counts);
    await till.run('closeShift()');
    expect((await till.said()).at(-1)).toMatch(/^Есть несинхронизированные продажи/);
  }
  await setUnsentCounts({ sales: 0, refunds: 0 });
  await till.cashier.post('/api/pos/hold-receipt', parkedReceipt);
  await till.run('closeShift()');
  expect(await till.openWindows()).toContain('pendBlockModal');
  expect(till.sent(CLOSE_SHIFT_PATH, 'POST')).toBe(0);
  expect(await calledMethods(till, CLEANUP_METHODS)).toEqual([]);
});

test.each([
  // The connection was lost all morning, so the server's shift began after this sale.
  ['of this day', 8, 0],
  ['of this shift', 26, 30],
])(
  'stuck records do not prevent the closing of the shift, but a notice names them: a sale %s',
  async (_, soldAgo, openedAgo) => {
    const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString();
    const stuckRecord = {
      rejected_for_good: true,
      reject_reason: 'HTTP 500',
      created_at: '2100-01-01T10:00:00',
    };
    const earlier = { ...stuckRecord, total: 7, created_at: '2001-01-01T10:00:00' };
    const before = { ...stuckRecord, total: 1000, created_at: hoursAgo(soldAgo) };
    const sales = [{ ...stuckRecord, total: 480 }, before, earlier];
    const refunds = [
      { ...stuckRecord, total: 200 },
      { ...stuckRecord, total: 7, synced: 1 },
    ];
    const till = await tills.open({
      desktop: true,
      async before(shop, cashier) {
        await openShiftWithCash(shop, cashier);
        shop.db.prepare('UPDATE shifts SET opened_at = ?').run(hoursAgo(openedAgo));
      },
      settings: { pos_skip_salary_step: true },
      host: {
        getUnsyncedSales: () => ({ success: true, sales }),
        getOfflineRefunds: () => ({ success: true, refunds }),
      },
    });
    await till.until('currentShift?.id === 1');
    await till.run('showCloseShiftModal()');
    expect(await till.openWindows()).toEqual(['closeShiftModal']);
    expect(await till.said()).toEqual([
      'Сервер не подтвердил продажи: 2 на 1 480 ₸; возвраты: 1 на 200 ₸. В отчёте смены их может не быть — сообщите администратору.',
    ]);
  },
);

test('the till asks before it closes a shift and drops an open receipt', async () => {
  const till = await tills.open({ desktop: true, before: openShiftWithCash });
  await till.until('currentShift?.id === 1');
  await till.run(`cart = ${JSON.stringify([line(1), line(2)])}; renderCart()`);
  await till.run('showCloseShiftModal()');
  expect(await till.openWindows()).toEqual(['exitConfirmModal']);
  expect(await till.text('exitConfirmText')).toBe('В корзине 2 поз. — она будет очищена.');
  expect(await till.isShown('exitConfirmHoldBtn')).toBe(false);
  await till.page.click('#exitConfirmGoBtn >> text=Закрыть смену');
  await till.until(`closeShiftModal.classList.contains('show')`);

  // After "Отмена" the receipt is still there, and the same window can be used for the exit.
  await till.pass(1000);
  await till.page.getByRole('button', { name: 'Отмена' }).click();
  await till.run('exitPos()');
  expect(await till.text('exitConfirmText')).toContain('В корзине 2 поз.');
  await till.pass(1000);
  await till.page.click('#exitConfirmGoBtn >> text=Выйти');
  await till.page.waitForURL('**/login');
});

describe('the shop refuses to close the shift', () => {
  test.each(['refuse', 'login-redirect'] as const)('because the session has ended: %s', async (fault) => {
    const till = await openWizardAndTypeCash();
    till.shop.misbehave({ path: CLOSE_SHIFT_PATH, fault, status: 401 });
    await till.page.click('#closeShiftBtn');
    await till.until(`said.some((text) => text.startsWith('Сессия кассира истекла — смена не закрыта'))`);
    expect(await till.openWindows()).toEqual(['closeShiftModal']);
    expect(await till.run('currentShift.id')).toBe(1);
    expect(await till.run('_shiftLockActive')).toBe(false);
    expect(await calledMethods(till, CLEANUP_METHODS)).toEqual([]);
  });

  test('because the shift has new operations, or has none any more', async () => {
    const till = await tills.open({ desktop: true, before: (_, cashier) => cashier.post('/api/shift/open') });
    await till.until('currentShift?.id === 1');
    await till.run('showCloseShiftModal()');
    expect(await till.text('shiftConfirmTitle')).toBe('В смене не было ни одной операции');
    const { body } = await till.cashier.post('/api/shift/cash-in', { amount: 700 });
    expect(body.success).toBe(true);
    await till.page.click('#closeShiftBtn');
    // The wizard begins again with the salary.
    await till.until(`document.getElementById('shiftStep-salary').classList.contains('active')`);
    expect((await till.said()).at(-1)).toBe('В смене появились операции — пересчитайте наличные');

    till.shop.db.exec('DELETE FROM cash_operations');
    await till.page.click('button:text-is("Пропустить")');
    await till.page.keyboard.type('700');
    await till.page.click('#closeShiftBtn');
    await till.until(`document.getElementById('shiftStep-confirm').classList.contains('active')`);
    await till.page.click('#closeShiftBtn');
    await till.until(`shiftReceiptModal.classList.contains('show')`);
    expect(await till.text('scStatusOk')).toBe('Расхождений нет');
  });

  test('because of parked receipts: the till removes those that it has sold, and the cashier decides about the others', async () => {
    const till = await openWizardAndTypeCash();
    // The till can't load the list of parked receipts, so only the refusal to close the shift names them.
    till.shop.misbehave({ path: '/api/pos/pending-receipts', fault: 'refuse' });
    await till.run(`hostAnswers.getPendingReceiptsOffline.receipts =
      [{ id: 51, server_id: 1, synced: 2 }, { id: 52, server_id: 77, synced: 2 }]`);
    for (const client_token of ['a', 'b']) {
      await till.cashier.post('/api/pos/hold-receipt', { ...parkedReceipt, client_token });
    }
    await till.run(`flushPendingTombstones = async (reason) => {
      calls.push(['flush', [reason]]);
      return { total: 1, deleted: reason === 'close_shift_400' ? 1 : 0, failed: 0 };
    }`);
    await till.page.click('#closeShiftBtn');
    await till.until(`pendBlockModal.classList.contains('show')`);
    expect(till.sent(CLOSE_SHIFT_PATH, 'POST')).toBe(2);
    expect(await till.text('pendBlockList')).toMatch(/^ОТЛ-1 · 1 поз\. · 480 ₸ · \d\d:\d\dОТЛ-2/);

    // Without the script for parked receipts the buttons do nothing.
    await till.run('_doDeletePendingReceipt = undefined');
    await till.page.click('.pend-block-row button');
    expect(till.sent('/api/pos/pending-receipt/1', 'DELETE')).toBe(0);
    await till.run(`_doDeletePendingReceipt = () => {}; requireAdminAuth = (action, details, allow) => {
      calls.push([action, [details.name]]);
      allow({ admin_id: 9 });
    }`);
    till.shop.change({ pos_require_admin_for_actions: true });
    await till.run(`storeSettings.pos_require_admin_for_actions = true`);
    await till.pass(400);
    await till.page.dblclick('.pend-block-row button');
    await till.until(`pendBlockCount.textContent === '1'`);
    expect(await till.hostCalls('delete_item')).toEqual([[expect.stringMatching(/^ОТЛ-1 · 1 поз/)]]);
    expect(await till.hostCalls('deletePendingReceiptOffline')).toEqual([[51]]);
    await till.pass(400);
    await till.page.click('.pend-block-row button');
    await till.until(`said.includes('Отложек нет — можно закрывать смену')`);
    await till.page.click('#closeShiftBtn');
    await till.until(`shiftReceiptModal.classList.contains('show')`);
  });
});

describe('the wizard that closes the shift', () => {
  test.each<[Partial<Settings>, string, string]>([
    [{}, 'shiftStep-salary', 'shiftButtonsSalary'],
    [{ pos_auto_closing_cash: true }, 'shiftStep-salary', 'shiftButtonsSalary'],
    [{ pos_skip_salary_step: true }, 'shiftStep-count', 'shiftButtonsCount'],
    [{ pos_skip_salary_step: true, pos_auto_closing_cash: true }, 'shiftStep-confirm', 'shiftButtonsCount'],
  ])("begins with the step that the shop's settings require: %o", async (settings, panel, buttons) => {
    const till = await openCloseWizard({ settings });
    const shown = `[...closeShiftModal.querySelectorAll('.shift-panel, .docked-row')]
      .filter((part) => part.getClientRects().length).map((part) => part.id)`;
    expect(await till.run(shown)).toEqual([panel, buttons]);

    if (!settings.pos_auto_closing_cash) return;
    // There is nothing to count, so one press closes the shift.
    await till.page.click(`#${buttons} .btn-corner`);
    await till.until(`shiftReceiptModal.classList.contains('show')`);
    expect(till.shifts()[0]).toMatchObject({ closing_cash: 15_200, bill_counts: '{}' });
  });

  test('does not open while there are unsent sales or parked receipts, and does not start again during a count', async () => {
    const till = await tills.open({
      desktop: true,
      before: openShiftWithCash,
      settings: { pos_skip_salary_step: true },
    });
    await till.until('currentShift?.id === 1');
    await till.run(`hostAnswers.getAllUnsyncedCounts = { sales: 2, refunds: 0, total: 5 }`);
    await till.run('showCloseShiftModal()');
    expect(await till.said()).toEqual([
      'Есть несинхронизированные данные: продаж: 2. Дождитесь синхронизации.',
    ]);
    for (const [step, refused, next] of [
      ['showCloseShiftModal()', false, 'Касса пробует снова, самое большее полчаса'],
      [
        'closeShift()',
        true,
        'Чтобы закрыть смену, повторите через полминуты: после трёх отказов она закроется и без него',
      ],
    ]) {
      const sale = { receipt_number: 'OFF-1', reject_reason: 'Кассир удалён', refused };
      await till.run(`DesktopBridge.getUnsyncedSales = async () => ({ success: true,
        sales: [{}, ${JSON.stringify(sale)}] }); ${step}`);
      expect((await till.said()).at(-1)).toBe(
        `Есть несинхронизированные данные: продаж: 2. Сервер не принял чек OFF-1: Кассир удалён\n${next}`,
      );
    }
    await till.cashier.post('/api/pos/hold-receipt', parkedReceipt);
    await till.run(`hostAnswers.getAllUnsyncedCounts = 'fails'; showCloseShiftModal()`);
    await till.until(`pendBlockModal.classList.contains('show')`);
    expect(await till.openWindows()).toEqual(['pendBlockModal']);
    await till.page.click('text=Понятно');

    await till.cashier.delete('/api/pos/pending-receipt/1');
    await till.run('Promise.all([showCloseShiftModal(), showCloseShiftModal()])');
    await till.page.keyboard.type('15200');
    await till.run('showCloseShiftModal()');
    expect(await till.value('closingCashInput')).toBe('15 200');
    expect(await calledMethods(till, ['forceSyncAll'])).toHaveLength(4);
  });

  test('does not open if the cashier has cancelled it while it was being prepared', async () => {
    const till = await tills.open({ desktop: true, before: openShiftWithCash });
    await till.until('currentShift?.id === 1');
    await till.run('DesktopBridge.forceSyncAll = () => new Promise((done) => (window.sent = done))');
    await till.run('void (window.opening = showCloseShiftModal())');
    await till.page.keyboard.press('Escape');
    await till.run('sent(); opening');
    expect(await till.openWindows()).toEqual([]);

    await till.run('void (window.opening = showCloseShiftModal())');
    await till.page.keyboard.press('Escape');
    await till.page.click('#shiftTab');
    expect(await till.openWindows()).toEqual(['shiftPrepOverlay']);
    await till.run('sent(); opening');
    expect(await till.openWindows()).toEqual(['closeShiftModal']);
  });

  test('waits for a salary that is being booked, and does not close the shift if the cashier has left', async () => {
    const till = await openCloseWizard({ settings: { pos_auto_closing_cash: true } });
    till.shop.misbehave({ path: '/api/shift/cash-out', fault: 'slow', delay: 1000 });
    await till.type('3000');
    await till.page.click('#salaryNextBtn');
    await till.page.click('button:text-is("Пропустить")');
    await till.page.keyboard.press('Escape');
    await till.until(`said.includes('Зарплата 3 000 ₸ изъята')`);
    await till.until('currentShift.expected_cash === 12200');
    expect(till.sent(CLOSE_SHIFT_PATH, 'POST')).toBe(0);
  });

  test('tells that a salary without an answer may be booked, and books it once', async () => {
    const till = await openCloseWizard();
    await till.type('3000');
    // The sign-in page comes instead of an answer, but then nothing is booked.
    till.shop.misbehave({ path: '/api/shift/cash-out', fault: 'login-redirect', times: 1 });
    await till.page.click('#salaryNextBtn');
    await till.until('said.length', 1000);
    expect((await till.said())[0]).toMatch(/^Сессия кассира истекла/);
    till.shop.misbehave({ path: '/api/shift/cash-out', fault: 'head-only', times: 1 });
    await till.page.click('#salaryNextBtn');
    await till.until('said.length === 2', 1000);
    expect((await till.said())[1]).toMatch(/^Ответа нет, но зарплата могла записаться/);
    await till.page.click('#salaryNextBtn');
    await till.until(`said.includes('Зарплата уже была проведена')`);
    expect(till.shop.db.prepare('SELECT amount FROM cash_operations WHERE id > 1').all()).toEqual([
      { amount: 3000 },
    ]);
  });

  test('shows a salary that was already taken, even if the page did not know about it', async () => {
    const till = await openCloseWizard();
    await till.cashier.post('/api/shift/cash-out', {
      amount: 5000,
      comment: 'Заработная плата: ЗП',
      salary_step: true,
    });
    await till.type('3000');
    await till.page.keyboard.press('Enter');
    await till.pass(1000);
    expect(await till.run('cart')).toEqual([]);
    expect(await till.value('salaryAmountInput')).toBe('3 000');
    await till.page.click('#salaryNextBtn');
    await till.until(`!salaryAlreadyTakenWarning.hidden`);
    expect(await till.text('salaryAlreadyTakenWarning')).toContain('Сумма: 5 000 ₸');

    await till.run('closeCloseShiftModal(); showCloseShiftModal()');
    await till.until(`closeShiftModal.classList.contains('show')`);
    expect(await till.isShown('salaryInputForm')).toBe(false);
    expect(await till.text('salaryAlreadyTakenWarning')).toContain('Сумма: 5 000 ₸');
  });
});

test('banknotes can be counted by touch and on the keyboard', async () => {
  const till = await openCloseWizard({ settings: { pos_skip_salary_step: true } });
  await till.run(`switchShiftTab('bills')`);
  const banknoteCount = (denomination: number) => till.value(`bill_${denomination}`);
  await till.page.keyboard.type('071234');
  expect(await banknoteCount(20_000)).toBe('7123');
  await till.run('billStep(20000, 1)');
  await till.page.keyboard.type('3');
  expect(await banknoteCount(20_000)).toBe('3');
  await till.page.keyboard.press('Backspace');
  await till.run('billStep(20000, -1)');
  expect(await banknoteCount(20_000)).toBe('');

  await till.run('selectBillInput(5); billNext()');
  expect(await till.run(`document.querySelectorAll('.bill-row.selected').length`)).toBe(0);
  await till.run('selectBillInput(5000)');
  await till.page.keyboard.type('3');
  await till.run('selectBillInput(100)');
  await till.page.keyboard.type('2');
  await till.run(`switchShiftTab('amount')`);
  expect(await till.value('closingCashInput')).toBe('15 200');
  await till.page.keyboard.press('Delete');
  await till.type('4870004110', 400);
  expect(await till.value('closingCashInput')).toBe('487 000 411');
});
