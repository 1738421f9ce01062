/** Cash in and out, the interim report, and the reminders that the shift must be closed. */
import { describe, expect, test } from 'vitest';
import type { Client } from '../../practice-shop/client.ts';
import type { ShiftTill } from './shift-till.ts';
import { holdAnswers } from './store-till.ts';
import { startTills } from './till.ts';
import { useShiftTills } from './use-tills.ts';

const tills = useShiftTills();

const openShift = (_: unknown, cashier: Client) => cashier.post('/api/shift/open');

async function openCashWindow(): Promise<ShiftTill> {
  const till = await tills.open({
    before: async (shop, cashier) => {
      await openShift(shop, cashier);
      await cashier.post('/api/shift/cash-in', { amount: 1000, comment: '<b>Размен</b>' });
    },
  });
  await till.until('currentShift?.id === 1');
  await till.run('openCashOpsModal()');
  await till.until(`shiftOperationsHistory.textContent`);
  return till;
}

const operations = (till: ShiftTill) =>
  till.shop.db.prepare('SELECT type, amount, comment, purpose_id FROM cash_operations WHERE id > 1').all();

describe('cash in and out', () => {
  test('a salary leaves the drawer once, with the name of who got it', async () => {
    const till = await openCashWindow();
    expect(await till.text('shiftOperationsHistory')).toMatch(/^Внесение<b>Размен<\/b>\d\d:\d\d\+1 000 ₸$/);
    expect(await till.text('cashOpsDrawer')).toBe('1 000 ₸');
    await till.page.click('#cashOpsModeOut');
    for (const own of ['аванс', '']) {
      await till.page.fill('#cashOpsComment', own);
      await till.page.click('.pos-chip-btn >> text=Заработная плата');
      await till.page.click('.pos-chip-btn >> nth=0');
      expect(await till.value('cashOpsComment')).toBe(own);
    }
    await till.page.click('.pos-chip-btn >> text=Заработная плата');
    expect(await till.value('cashOpsComment')).toBe('ЗП Айгерим Сулейменова');

    // Digits go into the amount, unless a comment is being typed.
    await till.type('1001');
    await till.page.keyboard.press('Enter');
    await till.page.click('#cashOpsSubmitBtn');
    expect((await till.said()).at(-1)).toBe('В кассе по расчёту 1 000 ₸ — изъять 1 001 ₸ нельзя');
    await till.page.keyboard.press('Backspace');
    await till.page.keyboard.press('Delete');
    await till.type('1000');
    await till.page.keyboard.press('Enter');
    await till.page.click('#cashOpsComment');
    await till.page.keyboard.type(' 25');
    await till.page.dblclick('#cashOpsSubmitBtn');
    await till.until(`!cashOpsModal.classList.contains('show')`);
    expect((await till.said()).at(-1)).toBe('Изъято 1 000 ₸ · РКО-2');
    const comment = 'Заработная плата: ЗП Айгерим Сулейменова 25';
    expect(operations(till)).toEqual([{ type: 'cash_out', amount: 1000, comment, purpose_id: 4 }]);
    await till.until('currentShift.expected_cash === 0');
  });

  test('an operation whose answer was lost is not booked twice', async () => {
    const till = await openCashWindow();
    await till.run(`for (const key of ['5', '000']) cashOpsNumpad(key)`);
    till.shop.misbehave({ path: '/api/shift/cash-in', fault: 'head-only', times: 1 });
    await till.page.click('#cashOpsSubmitBtn');
    await till.until(`said.some((text) => text.startsWith('Ответа нет'))`, 5000);
    expect(await till.value('cashOpsAmount')).toBe('5 000');
    // The shop has booked it, and the window shows so.
    await till.until(`cashOpsDrawer.textContent.startsWith('6')`);
    await till.until(`/\\+5\\s000/.test(shiftOperationsHistory.textContent)`);
    // After the outage the shop no longer takes the same for a repeat.
    const pass = () => till.shop.db.exec(`UPDATE cash_operations SET created_at = '2026-01-01T05:00:00Z'`);
    pass();
    await till.page.click('#cashOpsSubmitBtn');
    await till.until(`said.at(-1).startsWith('Эта операция уже была проведена')`);
    const booked = { type: 'cash_in', amount: 5000, comment: '', purpose_id: null };
    expect([operations(till), await till.openWindows()]).toEqual([[booked], []]);

    // The next one is meant. It never arrives, so it is sent again, but not once its window is closed.
    const again = async () => {
      await till.run('openCashOpsModal()');
      await till.run(`for (const key of ['5', '000']) cashOpsNumpad(key)`);
      await till.page.click('#cashOpsSubmitBtn');
    };
    await till.page.route('**/api/shift/cash-in', (route) => route.abort(), { times: 1 });
    await again();
    await till.until(`said.at(-1).startsWith('Ответа нет')`);
    const answers = await holdAnswers(till, '/api/shift/1?only=operations');
    await till.page.click('#cashOpsSubmitBtn');
    await answers.arrived;
    await till.press('Escape');
    answers.release();
    await till.until('!isCashMoving()');
    expect(operations(till)).toEqual([booked]);
    await again();
    await till.until(`said.at(-1).startsWith('Внесено 5 000 ₸')`);
    expect(operations(till)).toEqual([booked, booked]);

    // All that was in the drawer: the second press is told of the first, not of an empty drawer.
    await till.run('openCashOpsModal()');
    await till.page.click('#cashOpsModeOut');
    await till.type('11000');
    till.shop.misbehave({ path: '/api/shift/cash-out', fault: 'head-only', times: 1 });
    await till.page.click('#cashOpsSubmitBtn');
    await till.until(`cashOpsDrawer.textContent.startsWith('0')`, 1000);
    await till.page.click('#cashOpsSubmitBtn');
    await till.until(`said.at(-1).startsWith('Эта операция уже была проведена')`);
  });

  test('two equal movements are both booked, once each, whichever answer is lost', async () => {
    const till = await openCashWindow();
    const booked = till.shop.db.prepare('SELECT comment FROM cash_operations WHERE amount = ? ORDER BY id');
    const keyAt = () => till.page.locator('#cashOpsSubmitBtn').boundingBox();
    const place = await keyAt();
    // Which presses get no answer; two more must then do.
    for (const [at, lost] of [[], [1], [2], [1, 3]].entries()) {
      for (let press = 1; press <= 2 + lost.length; press++) {
        if (!(await till.openWindows()).length) await till.run('void openCashOpsModal()');
        // She is faster than the list.
        await till.run(`cashOpsAmount.value = '5${at}'; cashOpsComment.value = 'Размен'; said.length = 0`);
        if (lost.includes(press))
          till.shop.misbehave({ path: '/api/shift/cash-in', fault: 'head-only', times: 1 });
        await till.run('void submitCashOps()');
        await till.until('said.length && !isCashMoving()', 300);
        const [word] = await till.said();
        expect(word).toMatch(lost.includes(press) ? /^Ответа нет/ : /^Внесено|^Эта операция уже/);
        expect((await till.toasts()).some((text) => text.startsWith('Ответа нет'))).toBe(
          lost.includes(press),
        );
      }
      expect(booked.all(50 + at)).toEqual([{ comment: 'Размен' }, { comment: 'Размен (2)' }]);
    }
    await till.run('openCashOpsModal()');
    await till.until('shiftOperationsHistory.childElementCount > 7');
    expect(await keyAt()).toEqual(place);
  });

  test('without the shop nobody is held up: she is told, and decides', async () => {
    const till = await openCashWindow();
    till.shop.misbehave({ path: '/api/shift/*', fault: 'html-502' });
    await till.press('Escape');
    await till.run('void openCashOpsModal()');
    await till.page.click('#cashOpsModeOut');
    await till.type('2000');
    await till.page.click('#cashOpsSubmitBtn');
    expect((await till.said()).at(-1)).toMatch(/^Сколько сейчас в кассе, пока неизвестно/);
    expect(await till.text('cashOpsDrawer')).toBe('—');

    await till.page.click('#cashOpsModeIn');
    await till.page.click('#cashOpsSubmitBtn');
    await till.until(`said.some((text) => text.startsWith('Ответа нет'))`);
    for (const answer of ['Отмена', 'Записать ещё раз']) {
      await till.page.click('#cashOpsSubmitBtn');
      await till.until(`terminalConfirmModal.classList.contains('show')`);
      till.shop.behave();
      await till.page.click(`#terminalConfirmButtons >> text=${answer}`);
      await till.until('!isCashMoving()');
      expect(operations(till)).toHaveLength(answer === 'Отмена' ? 0 : 1);
      till.shop.misbehave({ path: '/api/shift/*', fault: 'html-502' });
    }
  });

  test('a late answer holds the page, and leaves the window open that was opened since', async () => {
    const till = await openCashWindow();
    await till.run(`cashOpsNumpad('7')`);
    const answers = await holdAnswers(till, '/api/shift/cash-in');
    await till.page.click('#cashOpsSubmitBtn');
    await answers.arrived;
    await till.press('Escape');
    await till.press('F5');
    expect(await till.said()).toEqual(['Внесение или изъятие оформляется — дождитесь ответа']);
    await till.run(`openCashOpsModal().then(() => cashOpsNumpad('9'))`);
    answers.release();
    await till.until(`said.some((text) => text.startsWith('Внесено 7 ₸'))`);
    await till.until(`/^1\\s007/.test(cashOpsDrawer.textContent)`);
    expect([await till.openWindows(), await till.value('cashOpsAmount')]).toEqual([['cashOpsModal'], '9']);
  });
});

test('the X-report shows what moved, split by bank, and prints what it shows', async () => {
  const till = await tills.open({ settings: { split_bank_accounts: true }, before: openShift });
  await till.until('currentShift?.id === 1');
  await till.run('printXReportFromModal()');
  till.shop.misbehave({
    path: '/api/shift/x-report',
    fault: 'refuse',
    status: 403,
    body: { error: 'Нельзя' },
  });
  await till.run('openXReportModal()');
  await till.until(`xrError.textContent === 'Нельзя'`);
  till.shop.behave();

  const report = {
    shift: { register_name: 'Касса 1' },
    generated_at: 'сейчас',
    sales: {
      count: 3,
      total: 2000,
      cash: 500,
      card: 1000,
      debt: 500,
      split_bank_accounts: true,
      by_bank: [{ name: '<i>Банк</i>', total: 999.5 }, { total: 0 }],
    },
    refunds: { count: 1, total: 3500, cash: 3500 },
    cash: { sales_cash: 500, refunds_cash: 3500, cash_in: -1, expected_cash: 7000 },
  };
  await till.page.route('**/api/shift/x-report', (route) =>
    route.fulfill({ json: { success: true, report } }),
  );
  await till.run('openXReportModal()');
  await till.until('!xrBody.hidden');
  const shown = await till.run(`[...xrBody.querySelectorAll('.metric, .figure')]
    .filter((row) => row.getClientRects().length).map((row) => row.textContent.replace(/\\s+/g, ' ').trim())`);
  expect(shown).toEqual([
    '3 чеков',
    '-1 500 выручка ₸',
    '500 наличные ₸',
    'Наличные 500 ₸',
    '<i>Банк</i>1 000 ₸',
    'Безнал0 ₸',
    'В долг 500 ₸',
    'Продажи 2 000 ₸',
    'Возврат товаров −3 500 ₸',
    'Выручка -1 500 ₸',
    'Чеков возврата 1',
    'Возвраты наличными 3 500 ₸',
    'На начало смены 0 ₸',
    '+ Продажи наличными 500 ₸',
    '− Возвраты наличными −3 500 ₸',
    'Должно быть в кассе 7 000 ₸',
  ]);
  expect(await till.text('xrDebtHint')).toContain('500 ₸');
  expect(await till.text('xrGeneratedAt')).toBe('сейчас');
  await till.run(
    `printXReport = (report) => calls.push(['print', [report.refunds.total]]); xrPrintBtn.click()`,
  );
  expect(await till.hostCalls('print')).toEqual([[3500]]);
  expect(await till.said()).toEqual(['Нечего печатать — отчёт ещё не загружен']);
});

test.each([
  ['openXReportModal()', '!xrBody.hidden'],
  ['openCashOpsModal()', `cashOpsDrawer.textContent !== '—'`],
])('%s shows the sums once what waits here has gone up, or says what they lack', async (open, isShown) => {
  const till = await tills.open({ desktop: true, before: openShift });
  await till.until('currentShift?.id === 1');
  await till.run(`hostAnswers.getAllUnsyncedCounts = { sales: 1 };
    DesktopBridge.syncOfflineSales = () => new Promise((done) => (window.uploaded = done))`);
  await till.run(`void ${open}`);
  await till.until('Boolean(window.uploaded)');
  expect(await till.run(isShown)).toBe(false);
  await till.run('hostAnswers.getAllUnsyncedCounts = {}; uploaded()');
  await till.until(isShown);
  expect(await till.said()).toEqual([]);

  await till.press('Escape');
  await till.run(`hostAnswers.getAllUnsyncedCounts = { sales: 1 }; void ${open}`);
  await till.pass(6000);
  await till.until(isShown);
  expect(await till.said()).toEqual([expect.stringContaining('данные: продаж: 1.')]);
  expect(await till.hostCalls('forceSyncAll')).toEqual([]);
});

describe('reminders to close the shift', () => {
  test('an old shift is named once in a window, and in the header until it is closed', async () => {
    const till = await tills.open({
      before: async (shop, cashier) => {
        await openShift(shop, cashier);
        const opened = new Date(Date.now() - 21 * 24 * 3600_000).toISOString();
        shop.db.prepare('UPDATE shifts SET opened_at = ?').run(opened);
      },
    });
    await till.until(`document.getElementById('staleShiftModal')`);
    expect(await till.text('staleShiftModal')).toMatch(/^Смена открыта 21 сутки/);
    await till.page.click('#staleShiftLater');
    await till.pass(300);
    await till.run('checkCurrentShift()');
    expect(await till.openWindows()).toEqual([]);
    expect(await till.text('staleShiftBadge')).toBe('⚠ Смена открыта 21 сутки — закройте');
    await till.page.click('#staleShiftBadge');
    await till.until(`closeShiftModal.classList.contains('show')`);
  });

  test('the fiscal operator’s shift runs out on the page’s clock, and hides the other badge', async () => {
    const till = await tills.open({ before: openShift });
    await till.until('currentShift?.id === 1');
    await till.run('currentShift.opened_hours_ago = 80');
    let timer: object | null = { expired: false, seconds_left: 10_801 };
    await till.page.route('**/api/shift/ofd-timer', (route) => route.fulfill({ json: { timer } }));
    await till.run('refreshOfdShiftTimer()');
    expect(await till.isShown('staleShiftBadge')).toBe(true);

    const badge = async () => [await till.text('ofdShiftBadge'), await till.run('ofdShiftBadge.className')];
    await till.pass(20_000);
    expect(await badge()).toEqual(['Закройте смену — осталось 3 ч', 'pos-ofd-shift']);
    expect(await till.run(`document.getElementById('staleShiftBadge')`)).toBe(null);
    // Without an answer the page counts on.
    await till.page.unroute('**/api/shift/ofd-timer');
    till.shop.misbehave({ path: '/api/shift/ofd-timer', fault: 'html-502' });
    await till.page.clock.fastForward(7_200_000);
    await till.pass(20_000);
    expect(await badge()).toEqual(['Закройте смену — осталось 1 ч', 'pos-ofd-shift hour']);
    await till.page.clock.fastForward(3_600_000);
    await till.pass(20_000);
    expect((await badge())[1]).toBe('pos-ofd-shift expired');

    till.shop.behave();
    timer = null;
    await till.run('refreshOfdShiftTimer()');
    expect(await till.isShown('staleShiftBadge')).toBe(true);
  });
});

test('the offline page sells on the register’s shift and offers the way online for the rest', async () => {
  const offline = await startTills();
  try {
    const shift = {
      uid: 'U7',
      server_shift_id: 4,
      owner_cashier_id: 2,
      owner_name: 'Алия',
      cash_register_id: 3,
    };
    const till = await offline.open('offline', { host: { getLocalShift: { success: true, shift } } });
    await expect
      .poll(() => till.run('currentShift'))
      .toMatchObject({ id: 4, local_uid: 'U7', owner_name: 'Алия' });
    await till.run('showCloseShiftModal()');
    expect(await till.text('goOnlineText')).toMatch(
      /^Закрытие смены недоступно в оффлайн-режиме, но интернет/,
    );
    await till.run('closeGoOnlineModal(); hostAnswers.getOnlineStatus = { online: false }');
    await till.run('openXReportModal()');
    await expect.poll(() => till.toasts()).toContain('X-отчёт доступен только онлайн');
    expect(await till.openWindows()).toEqual([]);
  } finally {
    await offline.stop();
  }
});
