/** Cash in and out, the interim report, and the reminders that the shift must be closed. */
import type { Route } from 'playwright-core';
import { describe, expect, test } from 'vitest';
import type { Client } from '../../practice-shop/client.ts';
import { shopTime } from '../../practice-shop/shop-time.ts';
import type { ShiftTill } from './shift-till.ts';
import { holdAnswers } from './store-till.ts';
import { replaceNbsp, startTills } from './till.ts';
import { useShiftTills } from './use-tills.ts';

const tills = useShiftTills();

/**
 * The shop comes first in the arguments of before, but only the cashier's client is needed to open
 * a shift.
 */
const openShift = (_: unknown, cashier: Client) => cashier.post('/api/shift/open');

/**
 * Leaves the till with shift 1, one deposit of 1 000 ₸ and the cash window open with its list
 * loaded. The tags in the comment of the deposit show whether the list treats it as text or as
 * markup.
 */
async function openCashWindow(): Promise<ShiftTill> {
  const till = await tills.open({
    before: async (shop, cashier) => {
      await openShift(shop, cashier);
      await cashier.post('/api/shift/cash-in', { amount: 1000, comment: '<b>Размен</b>' });
    },
  });
  // The shift must be known to the page before the window is opened, because its list and its sum
  // belong to this shift.
  await till.until('currentShift?.id === 1');
  await till.run('openCashOpsModal()');
  await till.until(`shiftOperationsHistory.textContent`);
  return till;
}

/**
 * The deposit made by openCashWindow has id 1 and is left out, so the result holds only what was
 * booked later.
 */
const cashOperations = (till: ShiftTill) =>
  till.shop.db.prepare('SELECT type, amount, comment, purpose_id FROM cash_operations WHERE id > 1').all();

describe('cash in and out', () => {
  test('a salary is taken from the drawer once, with the name of the cashier who got it', async () => {
    const till = await openCashWindow();
    // The tags are part of the visible text, so the comment was not inserted as HTML.
    expect(await till.text('shiftOperationsHistory')).toMatch(/^Внесение<b>Размен<\/b>\d\d:\d\d\+1 000 ₸$/);
    expect(await till.text('cashOpsDrawer')).toBe('1 000 ₸');
    await till.page.click('#cashOpsModeOut');
    // Choosing the salary and then the first purpose must leave the cashier's own comment as it
    // was, both when it has text and when it is empty. The name filled in for a salary must not
    // stay behind.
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
    await till.until('said.length');
    expect((await till.said()).at(-1)).toBe('В кассе по расчёту 1 000 ₸ — изъять 1 001 ₸ нельзя');
    // Backspace leaves 100 and Delete clears the rest. If Delete did nothing, the next digits
    // would give 1001000 and not 1000.
    await till.page.keyboard.press('Backspace');
    await till.page.keyboard.press('Delete');
    await till.type('1000');
    await till.page.keyboard.press('Enter');
    await till.page.click('#cashOpsComment');
    // The comment has the focus now, so these digits are added to it and the amount stays 1000.
    // Both are checked in the booked row.
    await till.page.keyboard.type(' 25');
    // The second click comes while the first request may still be running, and it must not book a
    // second withdrawal.
    await till.page.dblclick('#cashOpsSubmitBtn');
    await till.until(`!cashOpsModal.classList.contains('show')`);
    expect((await till.said()).at(-1)).toBe('Изъято 1 000 ₸ · РКО-2');
    // The booked comment is made of the name of the purpose, the text that the till filled in and
    // the digits typed after it.
    const comment = 'Заработная плата: ЗП Айгерим Сулейменова 25';
    expect(cashOperations(till)).toEqual([{ type: 'cash_out', amount: 1000, comment, purpose_id: 4 }]);
    await till.until('currentShift.expected_cash === 0');
  });

  test('equal cash movements are booked exactly as often as the cashier wants, whichever answer is lost', async () => {
    const till = await openCashWindow();
    await till.press('Escape');
    // Every round below uses its own amount, so the amount is enough to find the movements of one
    // round, in the order of booking.
    const commentsOf = (amount: number) =>
      till.shop.db
        .prepare('SELECT comment FROM cash_operations WHERE amount = ? ORDER BY id')
        .all(amount)
        .map(({ comment }) => comment);
    /**
     * Returns the till's notice, or "booked". If equal movements are already booked, the till names their
     * times and asks whether to book another one. If it names `expectedCount` times, this movement is one of
     * them, so the cashier cancels.
     */
    const submitCashOperation = async (amount: number, mode: string, expectedCount: number) => {
      // The window can still be open after a lost answer or a cancelled question. Then the purpose
      // chosen before stays, as it would for a cashier who simply presses again.
      if (!(await till.openWindows()).length) {
        await till.run('openCashOpsModal()');
        await till.page.click('.pos-chip-btn >> text=Размен');
      }
      // The notices are emptied first, so the wait below and the first notice returned belong to
      // this attempt.
      await till.run(`setCashOpsMode('${mode}'); cashOpsAmount.value = '${amount}'; said.length = 0`);
      // The call is not awaited, because it can stop at a question that is answered only further
      // below. Waiting for it here would block the test.
      await till.run('void submitCashOps()');
      await till.until(`said.length || terminalConfirmModal.classList.contains('show')`, 300);
      if (!(await till.isShown('terminalConfirmModal'))) return (await till.said())[0]!;
      const question = replaceNbsp(await till.text('terminalConfirmText'));
      expect(question).toMatch(
        new RegExp(`^Внесение ${amount} ₸ уже записано: [\\d:, ]+\\. Записать ещё одно\\?$`),
      );
      // If the second movement is meant and the question names one time, only the first is booked,
      // so another is recorded. If it names two times, the lost answer belonged to a booked
      // movement, and the cashier cancels.
      const isBooked = question.match(/\d\d:\d\d/g)!.length === expectedCount;
      await till.pass(700);
      await till.page.click(`#terminalConfirmButtons >> text=${isBooked ? 'Отмена' : 'Записать ещё одно'}`);
      await till.until('!isCashMoving()', 300);
      return isBooked ? 'booked' : (await till.said())[0]!;
    };
    // Each list holds the numbers of the presses whose answers get lost. With [1, 3], press 1 is
    // lost, press 2 finds the first movement booked, press 3 books the second but is lost, and
    // press 4 finds it. The index gives the amounts 50 to 53.
    for (const [at, lost] of [[], [1], [2], [1, 3]].entries()) {
      // A press is counted each time, but the next movement is meant only after the cashier knows
      // the result of the current one. So a lost answer leads to another press for the same
      // movement.
      for (let presses = 1, meant = 1; meant <= 2; presses++) {
        const isLost = lost.includes(presses);
        if (isLost) till.shop.misbehave({ path: '/api/shift/cash-in', fault: 'head-only', times: 1 });
        const word = await submitCashOperation(50 + at, 'in', meant);
        expect(word).toMatch(isLost ? /^Ответа нет/ : /^Внесено|^booked/);
        // A toast about a missing answer must also be gone once a later press has given a clear
        // result.
        expect((await till.toasts()).some((text) => text.startsWith('Ответа нет'))).toBe(isLost);
        if (!isLost) meant++;
        // Make the booked movements older. After two minutes the shop books an equal request as a new
        // movement, not as a repeat.
        if (isLost) till.shop.db.exec(`UPDATE cash_operations SET created_at = '2026-01-01T05:00:00Z'`);
      }
      // However many presses were needed, exactly two rows exist, and the number in the second
      // comment tells them apart.
      expect(commentsOf(50 + at)).toEqual(['Размен', 'Размен: (2)']);
    }
    // The shop could take this withdrawal for a repeat of the deposit with the same sum and comment.
    expect(await submitCashOperation(50, 'out', 1)).toMatch(/^Изъято 50 ₸/);
    // The withdrawal is numbered after both deposits, so its comment differs from theirs although
    // the sum is the same.
    expect(commentsOf(50)).toEqual(['Размен', 'Размен: (2)', 'Размен: (3)']);

    // The answer is lost, and the new list of movements can't be loaded. The till takes the number for the
    // comment from the old list, so it sends the same comment again, and the shop recognises the repeat.
    const loseAnswer = async (route: Route) => {
      // The order matters. The shop first books the movement, then its list is made to fail, and
      // only then does the page lose the answer.
      await route.fetch();
      till.shop.misbehave({ path: '/api/shift/1', fault: 'html-502' });
      await route.abort();
    };
    // Only the first request is intercepted. The second reaches the shop, which has to recognise
    // it without help from the test.
    await till.page.route('**/api/shift/cash-in', loseAnswer, { times: 1 });
    expect(await submitCashOperation(50, 'in', 3)).toMatch(/^Ответа нет/);
    expect(await submitCashOperation(50, 'in', 3)).toMatch(/^Такая операция уже записана/);
    // Two presses have added a single row, with the number 4.
    expect(commentsOf(50)).toEqual(['Размен', 'Размен: (2)', 'Размен: (3)', 'Размен: (4)']);
  });

  test('the newest cash movement is visible at either end of the list, and old ones are not shown while it loads', async () => {
    const till = await openCashWindow();
    // The position of the button is compared at the end, so a list with many rows must not push it
    // away.
    const submitButtonBox = () => till.page.locator('#cashOpsSubmitBtn').boundingBox();
    const boxBefore = await submitButtonBox();
    const insertOperation =
      till.shop.db.prepare(`INSERT INTO cash_operations (shift_id, type, amount, comment, created_at)
      VALUES (1, 'cash_in', ?, '', ?)`);
    // The number serves both as the amount and as the minutes from now. So +12 is the newest
    // movement, one minute after +11.
    for (let at = 1; at <= 12; at++)
      insertOperation.run(at, new Date(Date.now() + at * 60_000).toISOString());
    const list = '**/api/shift/1?only=operations';
    for (const isTurned of [false, true]) {
      await till.press('Escape');
      // The promise keeps the list back until the test releases it, which makes the loading state
      // last long enough to be checked.
      const { promise: released, resolve: release } = Promise.withResolvers<void>();
      await till.page.route(list, async (route) => {
        const { operations } = await (await route.fetch()).json();
        await released;
        // The second round sends the same movements in reverse order, so the till can't rely on
        // the order in which the server sends them.
        await route.fulfill({ json: { operations: isTurned ? operations.toReversed() : operations } });
      });
      await till.run('void openCashOpsModal()');
      // The sum appears while the list is still held back, so it does not depend on that answer.
      // At this moment the list must show the loading text and no rows from the last opening.
      await till.until(`cashOpsDrawer.textContent !== '—'`);
      expect(await till.text('shiftOperationsHistory')).toBe('Загрузка…');
      release();
      // There are twelve inserted movements and the deposit from openCashWindow.
      await till.until('shiftOperationsHistory.childElementCount === 13');
      const newest = till.page.locator('#shiftOperationsHistory > *', { hasText: '+12' });
      const [frame, row] = [
        await till.page.locator('.cash-ops-history').boundingBox(),
        await newest.boundingBox(),
      ];
      // The lower edge of the newest row must lie above the lower edge of the frame. A row below
      // it would exist in the page, but the cashier would have to scroll to see it.
      expect(row!.y + row!.height).toBeLessThan(frame!.y + frame!.height);
      await till.page.unroute(list);
    }
    expect(await submitButtonBox()).toEqual(boxBefore);
  });

  test('if the till is unsure about a cash movement it tells or asks the cashier, and closing the window cancels nothing', async () => {
    const till = await openCashWindow();
    // The shop changes the comments, so the till can't find this movement in the list. Only `duplicate` in
    // the answer shows that it is a repeat.
    await till.type('1000');
    const repeat = { success: true, duplicate: true };
    // The test answers in place of the shop, so nothing is booked here. The window stays open with
    // its amount, and the next click sends the 1 000 ₸ again, this time to the shop.
    await till.page.route('**/api/shift/cash-in', (route) => route.fulfill({ json: repeat }), { times: 1 });
    await till.page.click('#cashOpsSubmitBtn');
    await till.until(`said.at(-1)?.startsWith('Такая операция уже записана')`);
    expect(await till.openWindows()).toEqual(['cashOpsModal']);

    // The answer with the list is held back so that the window can be closed in the middle of the
    // operation. The deposit must still be completed and reported.
    const answers = await holdAnswers(till, '/api/shift/1?only=operations');
    await till.page.click('#cashOpsSubmitBtn');
    await answers.arrived;
    await till.press('Escape');
    answers.release();
    await till.until('!isCashMoving()');
    expect((await till.said()).at(-1)).toMatch(/^Внесено 1 000 ₸/);

    // After a plain error the cashier would think that nothing was booked, and the drawer would not match the
    // books.
    till.shop.misbehave({ path: '/api/shift/cash-out', fault: 'refuse', times: 1 });
    // The drawer holds 2 000 ₸ by now, so the till's own check lets 4 ₸ pass and the request
    // really reaches the failing shop.
    await till.run('openCashOpsModal()');
    await till.run(`setCashOpsMode('out'); cashOpsNumpad('4')`);
    await till.page.click('#cashOpsSubmitBtn');
    await till.until('!isCashMoving()');
    expect(replaceNbsp((await till.said()).at(-1)!)).toMatch(
      /^Ошибка сервера, но Изъятие 4 ₸ могло записаться/,
    );
    till.shop.misbehave({ path: '/api/shift/cash-out', fault: 'login-redirect', times: 1 });
    // The amount was not typed again: after the server error the window still holds the 4 ₸.
    await till.page.click('#cashOpsSubmitBtn');
    await till.until('!isCashMoving()');
    expect((await till.said()).at(-1)).toMatch(/^Сессия кассира истекла/);
    await till.press('Escape');

    till.shop.misbehave({ path: '/api/shift/*', fault: 'html-502' });
    await till.run('void openCashOpsModal()');
    await till.page.click('#cashOpsModeOut');
    await till.type('3000');
    await till.page.click('#cashOpsSubmitBtn');
    // Without a known sum the till can't check a withdrawal, so it refuses it and shows a dash for
    // the drawer.
    await till.until(`said.at(-1).startsWith('Сколько сейчас в кассе, пока неизвестно')`);
    expect(await till.text('cashOpsDrawer')).toBe('—');
    // A deposit can't exceed the drawer, so the same 3 000 ₸ is not refused in this mode. The till
    // only asks, because it can't look for an equal movement.
    await till.page.click('#cashOpsModeIn');
    for (const answer of ['Отмена', 'Записать']) {
      // In both rounds only the deposit of 1 000 ₸ is counted. In the second round this proves
      // that the cancelled question booked nothing.
      expect(cashOperations(till)).toHaveLength(1);
      await till.page.click('#cashOpsSubmitBtn');
      await till.until(`terminalConfirmModal.classList.contains('show')`);
      expect(await till.text('terminalConfirmText')).toMatch(/^Список операций не загрузился/);
      // The shop recovers only while the question is open. So the question is still caused by the
      // failed list, but a confirmed request can be booked.
      till.shop.behave();
      await till.pass(700);
      await till.page.click(`#terminalConfirmButtons >> text=${answer}`);
      await till.until('!isCashMoving()');
      // The fault returns, so the next click must again ask its question without a list.
      till.shop.misbehave({ path: '/api/shift/*', fault: 'html-502' });
    }
    expect(cashOperations(till)).toHaveLength(2);

    // The till could not load the list of movements before this request. So the equal movement on the new
    // list may be an older one, and the till must not report that it has booked a new one.
    await till.run('void openCashOpsModal()');
    await till.type('8');
    await till.page.click('#cashOpsSubmitBtn');
    await till.until(`terminalConfirmModal.classList.contains('show')`);
    till.shop.behave();
    // This row stands for an equal movement that somebody else has booked. It enters the database
    // directly, so the till learns about it only from the next list.
    till.shop.db.exec(`INSERT INTO cash_operations (shift_id, type, amount, comment, created_at)
      VALUES (1, 'cash_in', 8, '', '${new Date().toISOString()}')`);
    await till.page.route('**/api/shift/cash-in', (route) => route.fulfill({ json: repeat }), { times: 1 });
    await till.pass(700);
    await till.page.click('#terminalConfirmButtons >> text=Записать');
    await till.until('!isCashMoving()');
    expect((await till.said()).at(-1)).toMatch(/^Такая операция уже записана/);
  });

  test("while cash is being booked the page can't be left, and the late answer does not close a newer window", async () => {
    const till = await openCashWindow();
    await till.run(`cashOpsNumpad('7')`);
    const answers = await holdAnswers(till, '/api/shift/cash-in');
    await till.page.click('#cashOpsSubmitBtn');
    await answers.arrived;
    await till.press('Escape');
    // The window is already closed, but the request is still waiting for its answer. The key must
    // give a notice instead of reloading the page, which would lose that answer.
    await till.press('F5');
    expect(await till.said()).toEqual(['Внесение или изъятие оформляется — дождитесь ответа']);
    // The digit is entered only after the new window has finished opening, so that opening can't
    // clear it.
    await till.run(`openCashOpsModal().then(() => cashOpsNumpad('9'))`);
    answers.release();
    await till.until(`said.some((text) => text.startsWith('Внесено 7 ₸'))`);
    // The drawer has 1 000 + 7 = 1 007 ₸. The backslash is doubled because the expression is a
    // string that is evaluated in the page, and the pattern also accepts a non-breaking space.
    await till.until(`/^1\\s007/.test(cashOpsDrawer.textContent)`);
    // The late answer has updated the sum, but the newer window and the 9 typed into it remain.
    expect([await till.openWindows(), await till.value('cashOpsAmount')]).toEqual([['cashOpsModal'], '9']);
  });
});

test.each([
  ['UTC', 0],
  ["the shop's own time", 5],
])('times without a time zone are shown correctly if they are in %s', async (_, hoursFromUtc) => {
  // The shift began four hours ago. If its time is sent five hours later and read as UTC, it lies
  // one hour in the future. Sent without the shift, it is simply four hours old.
  const openedAt = new Date(Date.now() - 4 * 3_600_000);
  const till = await tills.open({
    desktop: true,
    before: async (shop, cashier) => {
      await openShift(shop, cashier);
      await cashier.post('/api/shift/cash-in', { amount: 1000 });
      // The shop has just stamped both records with the current time, so the older time is written
      // into the database directly.
      shop.db.prepare('UPDATE shifts SET opened_at = ?').run(openedAt.toISOString());
      shop.db.prepare('UPDATE cash_operations SET created_at = ?').run(openedAt.toISOString());
    },
    settings: { pos_skip_salary_step: true },
  });
  await till.page.route('**/api/shift/**', async (route) => {
    const response = await route.fetch();
    // The time is moved by the given hours, then Z gives way to three more digits. With 5 hours,
    // 05:00:00.123Z becomes 10:00:00.123456, which has microseconds but no zone.
    const withoutZone = (time: string) =>
      new Date(Date.parse(time) + hoursFromUtc * 3_600_000).toISOString().replace('Z', '456');
    const body = (await response.text()).replace(/\d{4}-\d\d-\d\dT[\d:.]+Z/g, withoutZone);
    await route.fulfill({ response, body });
  });
  const timeInShop = (date: Date) => shopTime(date.getTime(), { timezone: 'Asia/Almaty' });
  const opened = timeInShop(openedAt);

  await till.run('checkCurrentShift()');
  expect(await till.text('shiftInfo')).toBe(`Смена открыта ${opened}`);
  await till.run('openCashOpsModal()');
  await till.until('shiftOperationsHistory.childElementCount');
  expect(await till.text('shiftOperationsHistory')).toContain(opened);
  await till.press('Escape');
  await till.run('openXReportModal()');
  await till.until('!xrBody.hidden');
  // The last two minutes, because a new one may have begun since the shop's answer.
  const recentTimes = () => [0, 60_000].map((ago) => timeInShop(new Date(Date.now() - ago)));
  // The last five characters are the hours and minutes, so the date in front of them does not
  // matter.
  const generatedAt = (await till.text('xrGeneratedAt')).slice(-5);
  expect(recentTimes()).toContain(generatedAt);
  await till.press('Escape');

  await till.run('showCloseShiftModal()');
  await till.type('1000');
  await till.page.click('#closeShiftBtn');
  await till.until(`shiftReceiptModal.classList.contains('show')`);
  const closedAt = (await till.text('receiptClosedAt')).slice(-5);
  expect(recentTimes()).toContain(closedAt);
  // The first call of the printer and its first argument hold the receipt as HTML. The tags are
  // removed below, because the opening time may be split between elements.
  const [[paper]] = (await till.hostCalls('printReceipt')) as [[{ html: string }]];
  expect(replaceNbsp(paper.html.replace(/<[^>]*>/g, ''))).toMatch(new RegExp(`Открытие: .*, ${opened}`));
});

test('the X-report shows the sums, split by bank, and prints the same sums', async () => {
  const till = await tills.open({ settings: { split_bank_accounts: true }, before: openShift });
  await till.until('currentShift?.id === 1');
  // No report is loaded yet, so this must give only a notice. It is checked near the end, where it
  // must still be the only one.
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

  // The refunds exceed the sales, so the revenue is 2000 − 3500 = −1500. The bank sum of 999.5 is
  // shown as 1 000, and the bank without a name gets a general label. The opening sum is absent
  // and is shown as 0, while expected_cash is shown as it was sent.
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
  // The answer is built from report at each request, so a later change of this object changes the
  // next answer.
  await till.page.route('**/api/shift/x-report', (route) =>
    route.fulfill({ json: { success: true, report } }),
  );
  await till.run('openXReportModal()');
  await till.until('!xrBody.hidden');
  // An element that is not displayed has no client rectangles, so hidden rows are left out. White
  // space, with non-breaking spaces, is reduced to single spaces.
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
  // The print function is replaced by one that records the refund total. The recorded 3500 shows
  // that the button passes on the report that is shown in the window.
  await till.run(
    `printXReport = (report) => calls.push(['print', [report.refunds.total]]); xrPrintBtn.click()`,
  );
  expect(await till.hostCalls('print')).toEqual([[3500]]);
  expect(await till.said()).toEqual(['Нечего печатать — отчёт ещё не загружен']);

  // Without refunds nothing is subtracted, so the revenue must be 2 000 ₸ and not fail on the
  // null.
  Object.assign(report, { refunds: null });
  await till.run('closeXReportModal(); openXReportModal()');
  await till.until(`/2\\s000/.test(xrNetRevenue.textContent)`);
});

test.each([
  ['openXReportModal()', '!xrBody.hidden'],
  ['openCashOpsModal()', `cashOpsDrawer.textContent !== '—'`],
])(
  '%s shows the sums after unsent sales were uploaded, or tells what is missing in them',
  async (open, isShown) => {
    const till = await tills.open({ desktop: true, before: openShift });
    await till.until('currentShift?.id === 1');
    // The desktop program reports one unsent sale, and the upload ends only when the test calls
    // uploaded. So the state during the upload can be checked.
    await till.run(`hostAnswers.getAllUnsyncedCounts = { sales: 1 };
    DesktopBridge.syncOfflineSales = () => new Promise((done) => (window.uploaded = done))`);
    await till.run(`void ${open}`);
    await till.until('Boolean(window.uploaded)');
    expect(await till.run(isShown)).toBe(false);
    // The counter is emptied before the upload ends, so that no unsent sale is left when the till
    // continues.
    await till.run('hostAnswers.getAllUnsyncedCounts = {}; uploaded()');
    await till.until(isShown);
    expect(await till.said()).toEqual([]);

    await till.press('Escape');
    // This second upload is never finished. After the time below the till must show the sums
    // anyway and name the one sale that is missing in them.
    await till.run(`hostAnswers.getAllUnsyncedCounts = { sales: 1 }; void ${open}`);
    await till.pass(6000);
    await till.until(isShown);
    expect(await till.said()).toEqual([expect.stringContaining('данные: продаж: 1.')]);
    expect(await till.hostCalls('forceSyncAll')).toEqual([]);

    // The new notice replaces the old one.
    await till.press('Escape');
    // Now the upload ends at once, but the counter still says 1. A finished upload is therefore no
    // proof that everything was sent, and the notice must come again.
    await till.run(`DesktopBridge.syncOfflineSales = async () => {}; void ${open}`);
    await till.until('said.length === 2');
    expect(await till.toasts()).toHaveLength(1);
  },
);

describe('reminders to close the shift', () => {
  test('an old shift is reported once in a window, and in the header until it is closed', async () => {
    const till = await tills.open({
      before: async (shop, cashier) => {
        await openShift(shop, cashier);
        const opened = new Date(Date.now() - 21 * 24 * 3600_000).toISOString();
        shop.db.prepare('UPDATE shifts SET opened_at = ?').run(opened);
      },
    });
    // The window is looked up by its id, because naming a missing element as a variable would
    // throw an error, while this gives null until it exists.
    await till.until(`document.getElementById('staleShiftModal')`);
    expect(await till.text('staleShiftModal')).toMatch(/^Смена открыта 21 сутки/);
    await till.page.click('#staleShiftLater');
    await till.pass(300);
    // The check finds the same old shift again. The window must stay closed after the cashier put
    // it off, and only the badge remains.
    await till.run('checkCurrentShift()');
    expect(await till.openWindows()).toEqual([]);
    expect(await till.text('staleShiftBadge')).toBe('⚠ Смена открыта 21 сутки — закройте');
    await till.page.click('#staleShiftBadge');
    await till.until(`closeShiftModal.classList.contains('show')`);
  });

  test("the header counts down the time of the fiscal operator's shift, and shows it instead of the other badge", async () => {
    const till = await tills.open({ before: openShift });
    await till.until('currentShift?.id === 1');
    // Eighty hours are enough for the badge about an old shift, so there is another badge that the
    // timer has to replace.
    await till.run('currentShift.opened_hours_ago = 80');
    // This is three hours and one second. At first the other badge is still shown, and 20 seconds
    // later, with less than three hours left, the timer has taken its place. The route reads the
    // variable at each request, so setting it to null later changes the answer.
    let timer: object | null = { expired: false, seconds_left: 10_801 };
    await till.page.route('**/api/shift/ofd-timer', (route) => route.fulfill({ json: { timer } }));
    await till.run('refreshOfdShiftTimer()');
    expect(await till.isShown('staleShiftBadge')).toBe(true);

    const badgeState = async () => [
      await till.text('ofdShiftBadge'),
      await till.run('ofdShiftBadge.className'),
    ];
    await till.pass(20_000);
    expect(await badgeState()).toEqual(['Закройте смену — осталось 3 ч', 'pos-ofd-shift']);
    expect(await till.run(`document.getElementById('staleShiftBadge')`)).toBe(null);
    // Without an answer the page continues to count by its own clock.
    await till.page.unroute('**/api/shift/ofd-timer');
    till.shop.misbehave({ path: '/api/shift/ofd-timer', fault: 'html-502' });
    // Two hours of the 10 801 seconds pass, and the next 20 seconds bring the rest below 3 600. It
    // is still shown as 1 hour, so a part of an hour counts as a whole one.
    await till.page.clock.fastForward(7_200_000);
    await till.pass(20_000);
    expect(await badgeState()).toEqual(['Закройте смену — осталось 1 ч', 'pos-ofd-shift hour']);
    // Another hour uses up what was left, so the badge must change to its expired state without
    // any answer from the shop.
    await till.page.clock.fastForward(3_600_000);
    await till.pass(20_000);
    expect((await badgeState())[1]).toBe('pos-ofd-shift expired');

    till.shop.behave();
    // The shop now answers that there is no timer. The timer's badge must give way, and the badge
    // about the old shift returns.
    timer = null;
    await till.run('refreshOfdShiftTimer()');
    expect(await till.isShown('staleShiftBadge')).toBe(true);
  });
});

test('the offline page uses the local shift, and offers to go online for closing it', async () => {
  // This test starts its own tills, so it also has to stop them. The finally block does this even
  // if an expectation fails.
  const offlineTills = await startTills();
  try {
    const shift = {
      uid: 'U7',
      server_shift_id: 4,
      owner_cashier_id: 2,
      owner_name: 'Алия',
      cash_register_id: 3,
    };
    const till = await offlineTills.open('offline', { host: { getLocalShift: { success: true, shift } } });
    // The local record is translated for the page: server_shift_id becomes id, and uid becomes
    // local_uid.
    await expect
      .poll(() => till.run('currentShift'))
      .toMatchObject({ id: 4, local_uid: 'U7', owner_name: 'Алия' });
    await till.run('showCloseShiftModal()');
    expect(await till.text('goOnlineText')).toMatch(
      /^Закрытие смены недоступно в оффлайн-режиме, но интернет/,
    );
    // With the internet gone there is nothing to offer, so the report must give only a notice and
    // open no window.
    await till.run('closeGoOnlineModal(); hostAnswers.getOnlineStatus = { online: false }');
    await till.run('openXReportModal()');
    await expect.poll(() => till.toasts()).toContain('X-отчёт доступен только онлайн');
    expect(await till.openWindows()).toEqual([]);
  } finally {
    await offlineTills.stop();
  }
});
