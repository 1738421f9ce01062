/*
 * Tests the terminal settings window of the POS page against a practice shop whose database the
 * tests can read. openSettings opens a till, goes through the menu to the window and returns
 * helpers that press its buttons and read the stored terminals. The tests then leave the window
 * and ring up sales on the same till, so that a change of settings is also judged by where the
 * next payment or refund goes. Actions on the till depend on their order, because payments and
 * refunds run on after the call that starts them.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import type { Misbehaviour } from '../../practice-shop/faults.ts';
import type { ShiftTillOptions } from './shift-till.ts';
import { openTerminalTill } from './terminal-till.ts';
import { useShiftTills } from './use-tills.ts';

const tills = useShiftTills();
beforeAll(() => {
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
});

async function openSettings(options?: ShiftTillOptions) {
  const till = await openTerminalTill(tills, options);
  const window = till.page.locator('#terminalSettingsModal');
  await till.page.getByText('ДОП. ФУНКЦИИ').click();
  await till.page.getByText('Kaspi и Halyk').click();
  await window.getByText('+ Добавить терминал').waitFor();
  return {
    till,
    window,
    // Cards count from 0 in the order shown. Without a card the whole window is searched, so a
    // name that several cards share needs the number, or Playwright refuses the ambiguous click.
    pressButton: (name: string, card?: number) =>
      (card === undefined ? window : window.locator('.terminal-card').nth(card))
        .getByRole('button', { name, exact: true })
        .click(),
    terminalRows: () => till.shop.db.prepare('SELECT * FROM terminals ORDER BY id').all(),
  };
}

test.each([true, false])(
  'a new terminal is saved once, registered, and then takes a payment (in the program: %s)',
  async (desktop) => {
    const { till, window, pressButton, terminalRows } = await openSettings({
      desktop,
      // Leaves only terminal 2, Halyk. The new terminal therefore gets id 3 and is the second card
      // and the second row.
      before: ({ db }) => db.exec('DELETE FROM terminals WHERE id = 1'),
    });
    await pressButton('+ Добавить терминал');
    for (const key of '127.0.0.01') await pressButton(key);
    await pressButton('Сохранить');
    await till.hear('без нулей впереди');
    for (const key of ['Стереть', 'Стереть', '1', 'Алатау Банк']) await pressButton(key);
    await window.getByLabel('Порт').fill(String(till.kaspi.port));
    // The name contains tags, so the later search for the literal text succeeds only if the page
    // shows them as text instead of markup.
    await window.getByLabel('Название').fill('<b>У входа</b>');
    till.shop.misbehave({ path: '/api/terminals', fault: 'not-json', times: 1 });
    // Two calls at once act like a double press, and the first request gets an unreadable answer.
    // After one more press there must be two rows: Halyk and a single new terminal.
    await till.run('Promise.all([saveTerminalForm(), saveTerminalForm()])');
    await pressButton('Сохранить');
    await window.getByText('<b>У входа</b>').waitFor();
    expect(terminalRows()).toHaveLength(2);

    till.kaspi.manners.allowsRegistration = false;
    await pressButton('Регистрировать');
    await till.hear(desktop ? 'Нажмите «Разрешить» на экране терминала' : 'not completed');
    till.kaspi.manners.allowsRegistration = true;
    await pressButton('Регистрировать');
    await window.getByText('● Подключён (до').waitFor();
    await pressButton('Проверить', 1);
    await till.hear('Связь есть. Терминал 70001 (S/N PRACTICE-1)');
    expect(terminalRows()[1]).toMatchObject({
      registered_name: 'Torvel-Касса 1',
      kaspi_device_terminal_id: '70001',
    });
    await pressButton('Проверить', 0);
    await till.hear(desktop ? 'Связь есть. Терминал Halyk № 80001' : 'браузер не видит локальную сеть');

    await till.press('Escape');
    till.kaspi.customer('qr');
    await till.ring();
    await till.pay('kaspi');
    // pay returns before the payment has ended, so the sales can be read only after this wait.
    await till.idle();
    expect(till.sales()).toMatchObject([{ payment_terminal_id: 3 }]);
  },
);

test("a used terminal can't be deleted, only disabled: it then takes no payments, but still refunds its own", async () => {
  const { till, window, pressButton, terminalRows } = await openSettings();
  await till.press('Escape');
  till.kaspi.customer('card');
  await till.ring();
  await till.pay('kaspi');
  await till.idle();

  await till.run('openTerminalSettings()');
  await pressButton('Удалить', 0);
  await till.choose('Удалить');
  await till.see('уже принимал оплаты');
  await till.choose('Понятно');
  await pressButton('Удалить', 1);
  await till.choose('Отмена');
  await pressButton('Изменить', 1);
  const halykHelp = till.page.locator('[data-thelp-bank=halyk]');
  // A server's own page may hide it in this way.
  await halykHelp.evaluate((block) => block.setAttribute('style', 'display: none'));
  await pressButton('Инструкция');
  expect(await till.text('terminalHelpTitle')).toContain('Halyk');
  expect(await halykHelp.isVisible()).toBe(true);
  await till.press('Escape');
  await pressButton('2');
  await pressButton('Сохранить');
  await window.getByText('127.0.0.12:').waitFor();
  await pressButton('Удалить', 1);
  await till.choose('Удалить');
  await till.hear('Удалён');
  await pressButton('Отключить', 0);
  await window.getByText('○ Отключён').waitFor();
  expect(terminalRows()).toMatchObject([{ id: 1, is_enabled: 0 }]);

  await till.press('Escape');
  await till.ring(1);
  await till.pay('kaspi');
  await till.idle();
  await till.refund(1);
  await till.idle();
  // Two sales but one payment in the ledger: the second sale bypassed the disabled terminal, while
  // the refund of sale 1 still reached it.
  expect([till.sales().length, till.kaspi.ledger.map(({ kind }) => kind)]).toEqual([
    2,
    ['payment', 'refund'],
  ]);
});

test.each<[string, Omit<Misbehaviour, 'path'>, string]>([
  ['its sign-in page', { fault: 'login-redirect' }, 'Сессия кассира истекла — перезайдите'],
  [
    'a refusal with status 200',
    { fault: 'refuse', status: 200, body: { success: false, error: 'Нет доступа' } },
    'Нет доступа',
  ],
])(
  'if the server sends %s instead of the terminals, the window shows the reason, and payments still go to the terminal',
  async (_, answer, reason) => {
    const { till, window, pressButton } = await openSettings();
    // No number of times is set, because both the attempt to disable and the reopened window must
    // meet this answer.
    till.shop.misbehave({ path: '/api/terminals*', ...answer });
    await pressButton('Отключить', 0);
    await till.hear(reason);
    await till.run('openTerminalSettings()');
    await window.getByText(reason).waitFor();

    await till.press('Escape');
    till.kaspi.customer('card');
    await till.ring();
    await till.pay('kaspi');
    await till.idle();
    // Disabling was refused, so terminal 1 still takes the payment although the list could not be
    // loaded again.
    expect(till.sales()).toMatchObject([{ payment_terminal_id: 1 }]);
  },
);

test('the first terminal can be added, even if the server sends null instead of an empty list', async () => {
  const { till, window, pressButton } = await openSettings();
  // Only the answer is null; the practice terminals stay in the database.
  till.shop.misbehave({ path: '/api/terminals', fault: 'refuse', status: 200, body: { terminals: null } });
  await till.run('openTerminalSettings()');
  await window.getByText('Терминалы ещё не добавлены').waitFor();
  await pressButton('+ Добавить терминал');
  expect(await till.isShown('terminalForm')).toBe(true);
});
