/**
 * A Halyk terminal answers only once, when the customer has finished. If this answer is lost, the till asks
 * the terminal about its last operation, and if necessary also the cashier.
 */
import { beforeAll, describe, expect, test, vi } from 'vitest';
import type { TerminalFault } from '../../practice-shop/counter/terminals/terminal-port.ts';
import { openTerminalTill, type TerminalTill } from './terminal-till.ts';
import { finishDoubleTouch } from './till.ts';
import { useShiftTills } from './use-tills.ts';

/**
 * Plays payments and refunds against a simulated terminal that can lose, cut or delay its answers,
 * and checks that money moves once and that the receipt matches it. `startPayment` prepares the
 * terminal, rings up goods and presses the payment button without waiting for the end. The tests
 * then act as the customer through `till.halyk` and as the cashier through `till.choose`. Three
 * records are compared: `asked` lists the tasks the terminal received, `ledger` the money it
 * moved, and `till.sales()` or `till.refunds()` what the shop stored. Simulated faults stay in
 * force unless `times` limits them or `behave()` ends them.
 */
const tills = useShiftTills();
beforeAll(() => {
  // The mocks keep the output quiet, but they also record it: the first test reads the timeout of
  // a payment from the recorded calls.
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
});

const MAYBE_PAID_NOTICE = 'мог уже принять оплату';
const UNKNOWN_END_NOTICE = 'не сообщил, чем закончилась прошлая операция';

async function startPayment(prepare?: (halyk: TerminalTill['halyk']) => unknown) {
  const till = await openTerminalTill(tills);
  // The terminal is prepared before the payment starts, because its checks begin at once. The
  // result is awaited, since some preparations, such as unplugging, may take time.
  await prepare?.(till.halyk);
  await till.ring();
  await till.pay('halyk');
  return till;
}

const countTasks = ({ halyk }: TerminalTill, task: string) =>
  halyk.asked.filter((asked) => asked === task).length;
/**
 * The count must be exact, so a task that was sent too often fails as well as one that was never
 * sent.
 */
const waitForTask = (till: TerminalTill, task: string, times = 1) =>
  expect.poll(() => countTasks(till, task), { timeout: 10_000 }).toBe(times);

async function expectOneCharge(till: TerminalTill, method = 'halyk_card') {
  // The shop stores the sale after the terminal has answered, so the records are compared only
  // when the receipt is empty and nothing is being processed. Both lists must have exactly one
  // entry, and the number in the sale must be that of the charge.
  await till.until('cart.length === 0 && !isProcessingSale');
  expect(till.halyk.ledger).toMatchObject([{ amount: 5000 }]);
  expect(till.sales()).toMatchObject([
    { terminal_transaction_id: till.halyk.ledger[0]!.number, terminal_payment_method: method },
  ]);
}

async function chooseAndWait(till: TerminalTill, button = 'Отменить') {
  await till.choose(button);
  await till.idle();
}

test('after two checks a payment is sent once and recorded, even if the terminal wraps its answer', async () => {
  const till = await startPayment((halyk) => {
    halyk.manners.wrapsInData = true;
    halyk.customer('card');
  });
  await expectOneCharge(till);
  // The order is part of the rule: the till first checks the connection, then asks for the last
  // operation, and sends the payment only after that. What it learned in the second step later
  // helps to tell a new payment from an old one.
  expect(till.halyk.asked).toEqual(['echo', 'preResp', 'purchase']);
  expect(till.sales()[0]!.terminal_process_id).toMatch(/^\d{12}$/);
  // A refund needs the channel of its payment.
  expect(JSON.parse(String(till.sales()[0]!.terminal_cheque_data))).toMatchObject({ channel: 5 });
  // The terminal itself waits three minutes for the customer, so the till must wait longer.
  const logged = vi.mocked(console.log).mock.calls.join('\n');
  // If the log had no such entry, the conversion would give NaN and the comparison would fail, so
  // a missing timeout is noticed, too.
  expect(Number(/task=purchase,timeout=(\d+)/.exec(logged)?.[1])).toBeGreaterThan(180_000);
});

test('a cancellation stops the checks and a waiting terminal, but is too late once the customer types the PIN', async () => {
  // The first check is held back, so the cashier cancels before any payment has been sent. When
  // the held answer is released, it must not revive the cancelled attempt.
  const till = await startPayment((halyk) => halyk.misbehave({ path: 'echo', fault: 'held', times: 1 }));
  await waitForTask(till, 'echo');
  await chooseAndWait(till);
  till.halyk.release();
  await till.pay('halyk');
  await waitForTask(till, 'purchase');
  await chooseAndWait(till);
  // One cancelled deal is expected after two attempts: the first never reached the terminal as a
  // payment, and the second was stopped while the terminal waited for a card.
  expect([await till.shown(), till.halyk.deals.map(({ state }) => state)]).toEqual([null, ['cancel']]);

  till.halyk.customer('pin');
  await till.pay('halyk');
  await waitForTask(till, 'purchase', 2);
  await till.choose('Отменить');
  // While the cancellation is under way there are no buttons, because its outcome is still open.
  // Here the card wins, and the payment must be recorded in spite of the cancellation.
  expect((await till.see('Отмена отправлена')).buttons).toEqual([]);
  till.halyk.act('card');
  await expectOneCharge(till);
  expect(await till.said()).toContain('Отмена не успела — оплата на терминале прошла');
});

test('after a terminal that was off, or a declined card, the payment can be repeated immediately', async () => {
  const till = await startPayment((halyk) => halyk.unplug());
  expect((await till.see('не принимает подключение кассы')).buttons).toEqual([
    'Повторить',
    'Без терминала',
    'Отменить',
  ]);
  // This button does not send anything by itself. It closes the message and returns to the
  // payment, which the cashier then starts again.
  await chooseAndWait(till, 'Повторить');
  await till.halyk.plugIn();
  till.halyk.customer('decline');
  await till.pay('halyk');
  await till.see('Сообщение терминала: «Insufficient funds»');
  await chooseAndWait(till, 'Повторить');
  till.halyk.customer('card');
  await till.pay('halyk');
  // Neither the refused connection nor the declined card moved money, so after three attempts the
  // ledger still has a single charge.
  await expectOneCharge(till);
});

test.each<TerminalFault>(['lost-answer', 'cut-body', 'not-json'])(
  'if the answer is lost by "%s", the till finds the payment by its number',
  async (fault) => {
    // The card is charged in all three cases, and only the answer is damaged. A second request
    // would appear in the ledger as a second charge, so the till has to ask for the last operation
    // instead.
    const till = await startPayment((halyk) => {
      halyk.customer('card');
      halyk.misbehave({ path: 'purchase', fault });
    });
    await expectOneCharge(till);
    expect(await till.said()).toContain('Терминал подтвердил: оплата прошла');
  },
);

test('if the till itself fails after it has sent a payment, it does not offer to charge again', async () => {
  const till = await startPayment();
  await waitForTask(till, 'purchase');
  // The till needs this element when the answer arrives, so removing it makes the page's own code
  // fail after the money has moved. The expected buttons therefore do not include a repeat.
  await till.run('terminalWaitCancel.remove()');
  till.halyk.act('card');
  expect((await till.see(MAYBE_PAID_NOTICE)).buttons).toEqual(['Клиент оплатил на терминале', 'Отменить']);
});

test('the cashier confirms a payment without a number, and an earlier payment is never taken for it', async () => {
  const till = await startPayment((halyk) => {
    // Without this field the terminal's last operation can't be matched by number, so the till
    // must ask the cashier whether it belongs to this customer.
    halyk.manners.without = ['uniqueId'];
    halyk.customer('card');
    halyk.misbehave({ path: 'purchase', fault: 'lost-answer', times: 1 });
  });
  await till.see('Это оплата этого покупателя?');
  await till.choose('Да, это эта оплата');
  await expectOneCharge(till);

  // In each round a payment succeeds, and then a declined one is answered with the old success.
  // The first two rounds use the same sum twice, without and with a number. In the third the sums
  // differ, and another till's operation lies between.
  for (const [without, others] of [
    [['uniqueId'], 0],
    [[], 0],
    [['uniqueId'], 1],
  ] as const) {
    till.halyk.manners.without = [...without];
    till.halyk.customer('card');
    await till.ring();
    await till.pay('halyk');
    await till.idle();
    // An operation of another till comes in between, so the old answer is not about the terminal's last
    // operation.
    if (others) till.halyk.begin('payment', 700);
    till.halyk.customer('decline');
    till.halyk.misbehave({ path: 'purchase', fault: 'stale', times: 1 });
    // Ten pieces cost 5000. With `others` at 1 nine are rung up, so the new sum is 4500 and the
    // old answer speaks of 5000.
    await till.ring(10 - others);
    await till.pay('halyk');
    await till.see('Терминал · ошибка');
    await chooseAndWait(till);
    await till.empty();
  }
  // One sale comes from the confirmed payment and one from each of the three rounds. The declined
  // payments must add none.
  expect(till.sales()).toHaveLength(4);
});

describe('an answer that comes after the cashier has stopped waiting', () => {
  // Leaves a payment open on both sides: the customer is at the PIN, the cancellation gets no
  // answer, and the cashier closes the wait. The payment request itself is still running, so a
  // test can let its answer arrive at any later moment with `act('card')`.
  async function abandonPayment() {
    const till = await startPayment((halyk) => {
      halyk.customer('pin');
      halyk.misbehave({ path: 'cancel', fault: 'lost-answer' });
    });
    await waitForTask(till, 'purchase');
    await till.choose('Отменить');
    await till.see('С кассы отменить не удалось');
    await till.pass(8000);
    await till.choose('Закрыть ожидание');
    // There is no button for a repeat here, because the customer can still complete the payment on
    // the terminal.
    expect((await till.see(MAYBE_PAID_NOTICE)).buttons).toEqual([
      'Проверить на терминале',
      'Клиент оплатил на терминале',
      'Отменить',
    ]);
    return till;
  }

  test('closes the open window and records the payment', async () => {
    const till = await abandonPayment();
    till.halyk.act('card');
    await expectOneCharge(till);
    expect(await till.said()).toContain('Терминал ответил: оплата прошла');
  });

  test('is awaited before the page can be left or the terminal used, and then pays for the same goods', async () => {
    const till = await abandonPayment();
    await chooseAndWait(till);
    // Closing the window does not end the operation. This state is what keeps the page from being
    // left and the terminal from being used.
    expect(await till.run('terminalOperationAlive()')).toBe(true);
    await till.pay('halyk');
    await till.see('ещё не ответил по прошлой операции');
    // A new attempt first waits for the old answer. After 20 seconds it gives up with a message,
    // and still no second payment has been sent.
    await till.pass(20_000);
    await till.see('ещё занят прошлой операцией');
    await chooseAndWait(till, 'Повторить');
    await till.pay('halyk');
    await till.see('ещё не ответил по прошлой операции');
    till.halyk.act('card');
    // The notice only informs. The payment is recorded when the cashier agrees that it belongs to
    // this receipt, which still holds the same goods.
    await till.choose('Понятно');
    await till.choose('Да, записать чек');
    await expectOneCharge(till);
  });

  test('is not reported if the cashier has recorded the sale by hand', async () => {
    const till = await abandonPayment();
    await chooseAndWait(till, 'Клиент оплатил на терминале');
    till.halyk.act('card');
    // The late answer must have been processed before the next sale begins. Otherwise the test
    // could pass simply because the answer had not come yet.
    await till.until('!terminalOperationAlive()');
    till.halyk.customer('card');
    await till.ring();
    await till.pay('halyk');
    await till.idle();
    // One sale was recorded by hand and one by terminal. The late answer has neither added a third
    // nor stopped the second customer with a question.
    expect(till.sales()).toHaveLength(2);
  });

  test("is reported as the previous customer's payment if another customer is being served", async () => {
    const till = await abandonPayment();
    await chooseAndWait(till);
    // Emptying the receipt and ringing up again stands for a new customer. The sum is the same, so
    // the till can't rely on the amount to tell the two apart.
    await till.empty();
    await till.ring();
    till.halyk.act('card');
    await till.see('оплата ПРОШЛОГО покупателя на 5 000 ₸');
  });

  test('prevents the receipt from being parked or paid in cash', async () => {
    const till = await abandonPayment();
    await chooseAndWait(till);
    till.halyk.act('card');
    await till.choose('Понятно');
    // The terminal has already taken the money for these goods. If the receipt could be parked or
    // paid in cash, the customer would pay twice or the charge would lose its receipt, so the row
    // stays and no sale is stored.
    await till.run('closePaymentModal(); holdCurrentReceipt()');
    expect(await till.run('cart.length')).toBe(1);
    await till.pay('cash');
    await till.hear('Терминал уже списал 5 000 ₸ по прошлой попытке');
    expect(till.sales()).toEqual([]);
  });
});

describe('a connection that breaks while the customer types the PIN', () => {
  async function startPaymentWithBrokenConnection() {
    const till = await startPayment((halyk) => {
      halyk.customer('pin');
      // The connection breaks once, while the deal goes on inside the terminal. The customer can
      // therefore still pay after the till has lost sight of it.
      halyk.misbehave({ path: 'purchase', fault: 'cut', times: 1 });
    });
    await till.see('новая пока не завершена');
    await chooseAndWait(till);
    return till;
  }

  test('causes no second charge, even if the cashier tries again and again', async () => {
    const till = await startPaymentWithBrokenConnection();
    await till.pay('halyk');
    await till.see(UNKNOWN_END_NOTICE);
    // The count is still 1, so the second press has led to a question and not to a new payment.
    expect(countTasks(till, 'purchase')).toBe(1);
    await till.pass(7000);
    await chooseAndWait(till, 'Повторить');
    await till.pay('halyk');
    // After the lock the cashier insists, and the till does send a payment. The terminal refuses
    // it because the first customer is still at the PIN, so no money moves.
    await till.see('Terminal busy');
    await chooseAndWait(till, 'Повторить');
    till.halyk.act('card');
    await till.pay('halyk');
    await till.see('Записать чек по этой оплате?');
    // The same window showed a message before. The second half of a double touch on that message must not
    // answer this question.
    await finishDoubleTouch(
      till.page.getByRole('button', { name: 'Нет, новая оплата' }),
      '#terminalConfirmModal',
    );
    // The till has found the completed first payment. Agreeing records it with its own number, and
    // the ledger keeps its single charge.
    await till.choose('Да, записать чек');
    await expectOneCharge(till);
  });

  test('is mentioned when the till suggests to take the payment on the terminal itself', async () => {
    const till = await startPaymentWithBrokenConnection();
    await till.halyk.unplug();
    await till.pay('halyk');
    // Both facts must be in one text. A cashier who only read the advice to charge by hand could
    // take the money a second time.
    expect((await till.see('принять прямо на терминале')).text).toContain(UNKNOWN_END_NOTICE);
  });

  test('makes the till ask the terminal five minutes later, even if nobody uses it', async () => {
    const till = await startPaymentWithBrokenConnection();
    // The goods are paid in cash, so nobody will press the terminal button again. The card payment
    // that ends afterwards can only be noticed if the till asks by itself.
    await till.pay('cash');
    await till.idle();
    till.halyk.act('card');
    // The clock moves a little over five minutes, 302 seconds, so that the check planned after
    // five minutes has run.
    await till.pass(302_000);
    await till.see('оплата ПРОШЛОГО покупателя на 5 000 ₸');
  });

  test('makes the next page ask the terminal, too', async () => {
    const till = await startPaymentWithBrokenConnection();
    // A reload loses the page's variables, so the reminder must have been stored outside them to
    // trigger this check.
    await till.reload();
    till.halyk.act('card');
    await till.pass(302_000);
    await till.see('по прошлой попытке, до перезагрузки кассы, ПРОШЛА');
  });

  test('is remembered after a reload, but without the card number', async () => {
    const till = await startPaymentWithBrokenConnection();
    await till.reload();
    till.halyk.act('card');
    // Three pieces cost 1500, so the old payment of 5000 can't belong to this receipt. The till
    // reports it and does not send the new payment, and the count stays at 1.
    await till.ring(3);
    await till.pay('halyk');
    await till.see('оплата на 5 000 ₸ (оплата 5000.00 ₸');
    await chooseAndWait(till, 'Понятно');
    expect(countTasks(till, 'purchase')).toBe(1);
    expect(JSON.stringify(await till.notes())).not.toMatch(/4400|PURCHASE/);
  });
});

describe('a terminal that only answers', () => {
  /** The money has moved, or may still move, but no answer of the terminal names the operation. */
  async function openUninformativeTerminal(manner: 'forgets' | 'saysBusy') {
    // The first payment ends normally. It gives the terminal an operation it can name and the shop
    // a receipt 1 that the refund tests can use.
    const till = await startPayment((halyk) => halyk.customer('card'));
    await till.idle();
    till.halyk.manners[manner] = true;
    if (manner === 'saysBusy') {
      till.halyk.customer('pin');
      // Both tasks are prepared, because the callers use this terminal for a payment or for a
      // refund. Each is cut off while the customer is at the PIN.
      for (const path of ['purchase', 'refund']) till.halyk.misbehave({ path, fault: 'cut', times: 1 });
    } else {
      // The money moves, and then the terminal restarts and loses both the answer and its memory.
      // Later customers are set to pay at once, so a wrong second charge would show up in the
      // ledger.
      till.halyk.customer((deal) => {
        till.halyk.act('card', deal);
        till.halyk.customer('card');
        void till.halyk.restart();
      });
    }
    return till;
  }
  const terminalAnswers = [
    ['"No operation" after a restart', 'forgets'],
    ['"Busy" while the customer is paying', 'saysBusy'],
  ] as const;

  test.each(terminalAnswers)('%s gets no second payment without a question', async (_, manner) => {
    const till = await openUninformativeTerminal(manner);
    await till.ring();
    await till.pay('halyk');
    await till.see(MAYBE_PAID_NOTICE);
    await chooseAndWait(till);
    await till.pay('halyk');
    await till.see(`${UNKNOWN_END_NOTICE} (оплата на 5 000 ₸)`);
    // Two payments have been sent: the one that prepared the terminal and the uncertain one. The
    // last press must end in a question, since "no operation" and "busy" prove nothing.
    expect(countTasks(till, 'purchase')).toBe(2);
  });

  test('"No operation" does not allow a second charge for a receipt that was parked while another customer paid', async () => {
    const till = await openUninformativeTerminal('forgets');
    await till.ring();
    await till.pay('halyk');
    await till.see(MAYBE_PAID_NOTICE);
    await chooseAndWait(till);
    await till.run('closePaymentModal(); holdCurrentReceipt()');
    // Time passes and another customer pays 500, so the terminal's last operation is now a
    // different one. This must not clear the doubt about the parked receipt.
    await till.pass(302_000);
    await till.ring(1);
    await till.pay('halyk');
    await till.until('cart.length === 0 && !isProcessingSale');
    await till.run('loadPendingReceipts().then(() => restorePendingReceipt(1))');
    await till.pay('halyk');
    await till.see(`${UNKNOWN_END_NOTICE} (оплата на 5 000 ₸)`);
    // The second 5000 is the forgotten charge. A third would mean that the restored receipt had
    // been charged twice.
    expect(till.halyk.ledger.map(({ amount }) => amount)).toEqual([5000, 5000, 500]);
  });

  test.each(terminalAnswers)('%s gets no second refund without a question', async (_, manner) => {
    const till = await openUninformativeTerminal(manner);
    await till.refund(1, 4);
    await till.see('Возврат мог уже пройти');
    await chooseAndWait(till);
    await till.refund(1, 4);
    await till.see(`${UNKNOWN_END_NOTICE} (возврат на 2 000 ₸)`);
    // Four pieces are 2000. The first refund was sent and is uncertain, so the second attempt must
    // stop before the terminal gets it.
    expect(countTasks(till, 'refund')).toBe(1);
  });
});

test.each<[string, TerminalFault | undefined]>([
  ['says so again', undefined],
  ['no longer answers', 'html-502'],
])(
  'if the bank was silent and the terminal %s, the payment can be repeated, but only after a short lock',
  async (_, fault) => {
    const till = await startPayment((halyk) => halyk.customer('bank-silent'));
    await till.see(MAYBE_PAID_NOTICE);
    await chooseAndWait(till);
    // In this row the terminal can't be asked about its last operation either. Both rows must end
    // in the same way.
    if (fault) till.halyk.misbehave({ path: 'preResp', fault });
    till.halyk.customer('card');
    await till.pay('halyk');
    // At first there is no button for a repeat. It can be chosen after 7 seconds on the clock,
    // which gives the cashier time to look at the terminal first.
    expect((await till.see(UNKNOWN_END_NOTICE)).buttons).toEqual(['Клиент оплатил на терминале', 'Отменить']);
    await till.pass(7000);
    await chooseAndWait(till, 'Повторить');
    await till.pay('halyk');
    await till.until('cart.length === 0 && !isProcessingSale');
    expect([countTasks(till, 'purchase'), till.sales().length]).toEqual([2, 1]);
  },
);

test('a repeat that the cashier has chosen after the lock is not locked again at the next press', async () => {
  const till = await startPayment((halyk) => halyk.customer('bank-silent'));
  await till.see(MAYBE_PAID_NOTICE);
  // Here the lock runs out in the first window. The cashier's choice must carry over to the next
  // press, which goes to the terminal without another question.
  await till.pass(7000);
  await chooseAndWait(till, 'Повторить');
  till.halyk.customer('card');
  await till.pay('halyk');
  await till.until('cart.length === 0 && !isProcessingSale');
  expect([countTasks(till, 'purchase'), till.sales().length]).toEqual([2, 1]);
});

test('if the cashier cancels a repeat before it is sent, the till asks again at the next one', async () => {
  const till = await startPayment((halyk) => halyk.customer('bank-silent'));
  await till.see(MAYBE_PAID_NOTICE);
  await till.pass(7000);
  await chooseAndWait(till, 'Повторить');
  // The repeat gets stuck in the connection check, so the cancellation comes before a payment is
  // sent. The earlier permission must then lapse: the next press asks again, and the count stays
  // at 1.
  till.halyk.misbehave({ path: 'echo', fault: 'silence' });
  await till.pay('halyk');
  await chooseAndWait(till);
  till.halyk.behave();
  await till.pay('halyk');
  await till.see(UNKNOWN_END_NOTICE);
  expect(countTasks(till, 'purchase')).toBe(1);
});

test('the next customer can cancel a payment without a question about the last customer', async () => {
  const till = await startPayment((halyk) => halyk.customer('bank-silent'));
  await till.see(MAYBE_PAID_NOTICE);
  await till.pass(7000);
  await chooseAndWait(till, 'Повторить');
  // The doubtful receipt is settled in cash. The next customer's cancelled attempt must not bring
  // the old question back, unlike a cancelled repeat for the same receipt.
  await till.pay('cash');
  await till.until('cart.length === 0 && !isProcessingSale');
  await till.ring(3);
  till.halyk.misbehave({ path: 'echo', fault: 'silence' });
  await till.pay('halyk');
  await chooseAndWait(till);
  till.halyk.behave();
  till.halyk.customer('card');
  await till.pay('halyk');
  await till.until('cart.length === 0 && !isProcessingSale');
  expect(till.sales()).toHaveLength(2);
});

test('if the terminal never tells how a payment has ended, it interrupts the next customers only once', async () => {
  const till = await startPayment((halyk) => halyk.customer('bank-silent'));
  await till.see(MAYBE_PAID_NOTICE);
  await chooseAndWait(till);
  await till.empty();
  // The terminal never gives a usable answer about its last operation, so the doubt can't be
  // cleared by asking.
  till.halyk.misbehave({ path: 'preResp', fault: 'html-502' });
  till.halyk.customer('card');
  await till.ring(3);
  await till.pay('halyk');
  await till.see(UNKNOWN_END_NOTICE);
  await chooseAndWait(till, 'Повторить');
  await till.pay('halyk');
  await till.until('cart.length === 0 && !isProcessingSale');
  // The cashier has answered the question once, so this customer is not stopped again. The two
  // sales are those of 3 and 4 pieces, since the first receipt was emptied.
  await till.ring(4);
  await till.pay('halyk');
  await till.until('cart.length === 0 && !isProcessingSale');
  expect(till.sales()).toHaveLength(2);
});

test('a payment with an unknown result is reported on each new page until the cashier has answered', async () => {
  const till = await startPayment((halyk) => halyk.customer('bank-silent'));
  await till.see(MAYBE_PAID_NOTICE);
  // The first pass leaves the question unanswered and reloads, so the second page has to ask it
  // again, although five minutes have gone by each time.
  for (const quantity of [3, 4]) {
    await till.reload();
    await till.pass(300_000);
    await till.ring(quantity);
    await till.pay('halyk');
    await till.see(UNKNOWN_END_NOTICE);
  }
  // Cancelling counts as an answer, too. After it the same receipt can be paid without a further
  // question.
  await chooseAndWait(till);
  till.halyk.customer('card');
  await till.pay('halyk');
  await till.until('cart.length === 0 && !isProcessingSale');
});

test('the cashier can ask about an open QR payment until it is paid', async () => {
  const till = await startPayment((halyk) => halyk.customer('leave-qr'));
  await till.see('клиент ещё может его оплатить');
  await till.choose('Проверить на терминале');
  // The till has already asked about the code once by itself, so the cashier's check makes it 2.
  // The code is still unpaid, and the window stays open for another check.
  await waitForTask(till, 'getSpecialQR', 2);
  await till.see(MAYBE_PAID_NOTICE);
  till.halyk.act('qr');
  await till.choose('Проверить на терминале');
  await expectOneCharge(till, 'halyk_qr');
});

test('a QR payment that the customer confirms just after the cancellation is found', async () => {
  const till = await startPayment((halyk) => halyk.customer('scan'));
  await waitForTask(till, 'purchase');
  await chooseAndWait(till);
  till.halyk.act('qr');
  // The cashier has cancelled and does nothing more. Within two minutes the till must ask by
  // itself and report the payment.
  await till.pass(120_000);
  await till.see('оплата на 5 000 ₸ ПРОШЛА');
  await till.choose('Понятно');
  await till.pay('halyk');
  // The next press offers the payment that was found instead of charging again, and the sale is
  // stored as paid by QR.
  await till.choose('Да, записать чек');
  await expectOneCharge(till, 'halyk_qr');
});

describe('a refund whose answer is lost', () => {
  // Loses the answer to a refund of 2000 and leaves the cashier without a result. `hasBaseline`
  // decides whether the till could ask for the last operation before the refund. Without that it
  // has nothing to compare a later answer with. At the end the terminal works again, so tests can
  // look at what the till remembers.
  async function loseRefundAnswer(hasBaseline: boolean) {
    const till = await startPayment((halyk) => halyk.customer('card'));
    await till.idle();
    // The question about the last operation is blocked only when the refund takes place. Before
    // this the till can still ask it, unless `hasBaseline` is false.
    till.halyk.customer((deal) => {
      till.halyk.act('card', deal);
      till.halyk.misbehave({ path: 'preResp', fault: 'html-502' });
    });
    if (!hasBaseline) till.halyk.misbehave({ path: 'preResp', fault: 'html-502' });
    till.halyk.misbehave({ path: 'refund', fault: 'lost-answer' });
    await till.refund(1, 4);
    await till.see('Терминал сейчас не отвечает кассе');
    await chooseAndWait(till);
    await till.refund(1, 4);
    await till.see(UNKNOWN_END_NOTICE);
    await chooseAndWait(till);
    till.halyk.behave();
    till.halyk.customer('card');
    return till;
  }

  test('is found at the next operation, and recorded when its receipt is refunded again', async () => {
    const till = await loseRefundAnswer(true);
    await till.run('closeRefundModal()');
    await till.ring();
    await till.pay('halyk');
    await till.see('прошлый возврат на 2 000 ₸');
    await chooseAndWait(till, 'Понятно');
    // What the till has found must survive a reload, because the refund is recorded only when its
    // receipt is opened again.
    await till.reload();
    await till.refund(1, 4);
    await chooseAndWait(till, 'Да, записать возврат');
    expect(countTasks(till, 'refund')).toBe(1);
    // The ledger holds the payment at index 0 and the refund at 1. The stored refund carries the
    // number of the operation that really took place, and no second one was sent.
    expect(till.refunds()).toMatchObject([
      { total: 2000, terminal_transaction_id: till.halyk.ledger[1]!.number },
    ]);
  });

  test('prevents a refund with another sum for the same receipt', async () => {
    const till = await loseRefundAnswer(true);
    // Six pieces would be 3000, but the terminal has already returned 2000 for this receipt. The
    // new sum must not be sent, and the old refund must not be recorded under it.
    await till.refund(1, 6);
    await till.see('прошлый возврат на 2 000 ₸');
    await chooseAndWait(till, 'Понятно');
    expect([countTasks(till, 'refund'), till.refunds()]).toEqual([1, []]);
  });

  test('also prevents a refund with another sum that is already waiting for the answer', async () => {
    const till = await startPayment((halyk) => halyk.customer('card'));
    await till.idle();
    till.halyk.customer('pin');
    till.halyk.misbehave({ path: 'cancel', fault: 'lost-answer' });
    await till.refund(1, 4);
    await waitForTask(till, 'refund');
    await till.choose('Отменить');
    await till.see('С кассы отменить не удалось');
    await till.pass(8000);
    await till.choose('Закрыть ожидание');
    await till.see('Возврат мог уже пройти');
    await chooseAndWait(till);
    // The first refund is still running on the terminal, so this one has to wait. When the first
    // succeeds, the waiting one must stop and not follow it.
    await till.refund(1, 6);
    await till.see('ещё не ответил по прошлой операции');
    till.halyk.act('card');
    await till.see('возврат на 2 000 ₸ ПРОШЁЛ');
    // From here on the customer would complete a refund immediately, so one that was sent by
    // mistake could not go unnoticed.
    till.halyk.customer('card');
    await chooseAndWait(till, 'Понятно');
    expect([countTasks(till, 'refund'), till.refunds()]).toEqual([1, []]);
  });

  test("is confirmed by the cashier if the terminal can't tell it from earlier operations, even after another payment", async () => {
    const till = await loseRefundAnswer(false);
    await till.run('closeRefundModal()');
    await till.ring();
    await till.pay('halyk');
    await till.see(UNKNOWN_END_NOTICE);
    await chooseAndWait(till, 'Повторить');
    await till.pay('halyk');
    await till.until('cart.length === 0 && !isProcessingSale');
    // Neither another payment nor the time that has passed may remove the doubt about this
    // receipt.
    await till.pass(400_000);
    await till.refund(1, 4);
    await till.see('Возврат мог уже пройти');
    // The cashier's word replaces the terminal's here: the refund is recorded although the
    // terminal received only the first, uncertain request.
    await chooseAndWait(till, 'Возврат сделан на терминале');
    expect([countTasks(till, 'refund'), till.refunds().length]).toEqual([1, 1]);
  });
});

describe('the cashier’s "no"', () => {
  test('to an earlier payment starts a new one, which is recorded', async () => {
    const till = await startPayment((halyk) => {
      halyk.customer('pin');
      halyk.misbehave({ path: 'purchase', fault: 'cut', times: 1 });
    });
    await till.see(MAYBE_PAID_NOTICE);
    await chooseAndWait(till);
    till.halyk.act('card');
    till.halyk.customer('card');
    await till.pay('halyk');
    await chooseAndWait(till, 'Нет, новая оплата');
    // The old payment is at index 0 of the ledger and the new one at 1. The sale must carry the
    // number of the new one, since the cashier has disowned the old.
    expect(till.sales()).toMatchObject([{ terminal_transaction_id: till.halyk.ledger[1]!.number }]);
  });

  test('to another customer’s payment records nothing', async () => {
    const till = await startPayment((halyk) => {
      halyk.manners.without = ['uniqueId'];
      halyk.customer('card');
      halyk.misbehave({ path: 'purchase', fault: 'lost-answer' });
    });
    await till.see('Это оплата этого покупателя?');
    await till.choose('Нет, другая');
    await till.see('это другая операция');
    // After the "no" the till knows of no payment for this receipt, so closing the message must
    // leave the list of sales empty.
    await chooseAndWait(till);
    expect(till.sales()).toEqual([]);
  });

  test('to a refund by hand records nothing: only a "yes" does', async () => {
    const till = await startPayment((halyk) => {
      // Without this field the sale has no operation number that a refund could refer to. The till
      // therefore never asks the terminal for a refund and can only record one made by hand.
      halyk.manners.without = ['tagRRN'];
      halyk.customer('card');
    });
    await till.idle();
    for (const [answer, refunds] of [
      ['Отмена', 0],
      ['Возврат сделан на терминале', 1],
    ] as const) {
      await till.refund(1, 4);
      await till.see('терминал не передал номер операции (RRN)');
      // Opening the question must not record anything yet. The first round ends with 0 refunds and
      // the second, after the confirmation, with 1.
      expect(till.refunds()).toEqual([]);
      await chooseAndWait(till, answer);
      expect(till.refunds()).toHaveLength(refunds);
    }
    expect([countTasks(till, 'refund'), till.refunds()[0]!.terminal_transaction_id]).toEqual([0, undefined]);
  });

  test.each([
    ['Нет, другая', []],
    ['Да, это этот возврат', [{ total: 2000 }]],
  ])('or "yes" decides about a refund that the terminal can’t name: %s', async (answer, refunds) => {
    const till = await startPayment((halyk) => halyk.customer('card'));
    await till.idle();
    till.halyk.misbehave({ path: 'refund', fault: 'lost-answer' });
    await till.refund(1, 4);
    await till.see('Это возврат по этому чеку?');
    await till.choose(answer);
    // A "no" leads to a further window that has to be closed before the till becomes idle. A "yes"
    // finishes the refund directly.
    if (refunds.length === 0) {
      await till.see('Возврат мог уже пройти');
      await till.choose('Отменить');
    }
    await till.idle();
    expect(till.refunds()).toMatchObject(refunds);
  });

  test('to an earlier refund starts a new one', async () => {
    const till = await startPayment((halyk) => halyk.customer('card'));
    await till.idle();
    till.halyk.customer('pin');
    till.halyk.misbehave({ path: 'refund', fault: 'cut', times: 1 });
    await till.refund(1, 4);
    await till.see('Возврат мог уже пройти');
    await chooseAndWait(till);
    till.halyk.act('card');
    till.halyk.customer('card');
    await till.refund(1, 4);
    await chooseAndWait(till, 'Нет, новый возврат');
    // The ledger holds the payment, the first refund, which was completed after the connection
    // broke, and the new refund at index 2. The new one is recorded, because the cashier said that
    // the earlier one was not meant.
    expect(till.refunds()).toMatchObject([{ terminal_transaction_id: till.halyk.ledger[2]!.number }]);
  });
});
