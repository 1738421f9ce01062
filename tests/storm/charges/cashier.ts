/**
 * A simulated cashier who follows the screen. The cashier is impatient, cancels operations, presses again and
 * takes cash without thinking. But if the till says to look at the terminal first, the cashier does so and
 * answers truthfully.
 */
import type { Deal } from '../../../practice-shop/counter/terminals/desk.ts';
import type { Bank, Shown, TerminalTill } from '../../pos/terminal-till.ts';
import { randomItem, randomlyTrue, type Troubles } from './troubles.ts';

/** One customer, who pays or gets a refund. */
export interface CustomerVisit {
  bank: Bank;
  quantity: number;
  /** The sale that is refunded. */
  saleId?: number;
  /**
   * The operations that were started on the terminal for this customer, each with the number of messages that
   * the till had shown before.
   */
  deals: { deal: Deal; messagesBefore: number }[];
  /**
   * What the cashier did, and each reload of the page. Only this list explains a fault that happens once in
   * thousands of customers.
   */
  steps: string[];
  /** The operation id of the sale or refund. */
  record?: string;
}

const STEP_MS = 500;
const MAX_STEPS = 3000;
/** After these messages, the cashier gives the money back in the terminal's own menu. */
export const ASKS_TO_GIVE_BACK = /по прошлой попытке|ПРОШЛОГО покупателя/;

/** Stores the text of every notice and every terminal window, so that it survives a reload of the page. */
export const RECORD_MESSAGES_SCRIPT = `{
  const keepMessage = (text) => (sessionStorage.heard = JSON.stringify([...JSON.parse(sessionStorage.heard ?? '[]'), text]));
  new MutationObserver((changes) => {
    for (const node of changes.flatMap((change) => [...change.addedNodes])) {
      if (node.classList?.contains('toast')) keepMessage(node.textContent);
      if (node.parentNode?.id === 'terminalConfirmText') keepMessage(node.textContent);
      if (node.parentNode?.id === 'terminalActionError') {
        const isUnclear = terminalActionModal.classList.contains('unclear');
        keepMessage(node.textContent + (isUnclear ? ' ⚠ ' + terminalActionAmount.textContent : ''));
      }
    }
  }).observe(document, { childList: true, subtree: true });
}`;

export function createCashier(till: TerminalTill, troubles: Troubles) {
  const visits: CustomerVisit[] = [];
  const messages: string[] = [];
  const knownRecords = new Set<string>();
  const { database } = till.host;

  for (const bank of ['kaspi', 'halyk'] as const) {
    till[bank].customer((deal) => {
      visits.at(-1)!.deals.push({ deal, messagesBefore: messages.length });
      troubles.actAsCustomer(bank, deal);
    });
  }

  async function collectMessages(): Promise<void> {
    messages.push(
      ...(await till.run<string[]>(
        `[JSON.parse(sessionStorage.heard ?? '[]'), (sessionStorage.heard = '[]')][0]`,
      )),
    );
  }

  const isPaid = (bank: Bank, { number }: Deal) => till[bank].ledger.some((entry) => entry.number === number);
  // Whether this customer's money has moved. A payment does not count after the till has asked to give this
  // amount back. A refund always counts, because such a message is then about another customer's payment.
  const hasPaid = ({ bank, deals, saleId }: CustomerVisit) =>
    deals.some(
      ({ deal, messagesBefore }) =>
        isPaid(bank, deal) &&
        (saleId !== undefined ||
          !messages
            .slice(messagesBefore)
            .some((text) => ASKS_TO_GIVE_BACK.test(text) && mentionsAmount(text, deal.amount))),
    );
  const isPaymentOpen = ({ bank, deals }: CustomerVisit) =>
    deals.some(({ deal }) => deal === till[bank].running() || deal.bill === 'NEW');

  function chooseButton({ id, text, buttons }: Shown, visit: CustomerVisit): string | undefined {
    const findButton = (pattern: RegExp) => buttons.find((label) => pattern.test(label));
    if (id === 'terminalWaitModal')
      return !troubles.haveEnded() && randomlyTrue(0.08) ? buttons[0] : undefined;
    if (id === 'terminalConfirmModal') {
      const last = visit.deals.at(-1);
      const hasCustomerPaid = last && isPaid(visit.bank, last.deal);
      return findButton(/Понятно|записать/) ?? findButton(hasCustomerPaid ? /^Да/ : /^Нет|Отмена/);
    }
    if (findButton(/Проверить/) && randomlyTrue(0.4)) return findButton(/Проверить/);
    if (!/мог уже|не сообщил, чем/.test(text)) {
      // If the customer already has the money, the terminal refuses a second refund. The cashier then sees
      // the printed slip of the first refund.
      const isGivenBack = visit.saleId !== undefined && hasPaid(visit);
      return (
        (isGivenBack && findButton(/Возврат сделан/)) ||
        randomItem([findButton(/Повторить/), findButton(/Отменить/)])
      );
    }
    if (randomlyTrue(0.15)) return findButton(/Отменить/);
    if (hasPaid(visit)) return findButton(/Клиент оплатил|Без терминала|Возврат сделан/);
    return isPaymentOpen(visit) ? undefined : findButton(/Повторить/);
  }

  /** Finds a sale or refund that is new, in the shop or on the till. */
  async function findNewRecord(): Promise<string | undefined> {
    const all = [
      ...till.sales(),
      ...till.refunds(),
      ...(await database.getUnsyncedSales()),
      ...(await database.getUnsyncedRefunds()),
    ];
    return all.map(({ operation_id }) => String(operation_id)).find((id) => !knownRecords.has(id));
  }

  /**
   * The answer with the new token was lost, and the old token is not valid any more. So the till tells the
   * cashier to register the terminal again.
   */
  async function registerTerminal(): Promise<void> {
    await till.press('Escape');
    await till.run('openTerminalSettings()');
    await till.page
      .locator('#terminalSettingsModal')
      .getByRole('button', { name: 'Регистрировать', exact: true })
      .click();
    for (let looks = 0; looks < 10; looks++) await troubles.advanceClock(STEP_MS);
    await till.run('closeTerminalSettingsModal()');
  }

  /** Returns false if the customer gives up and leaves. */
  async function startPaymentOrRefund(visit: CustomerVisit, isFirst: boolean): Promise<boolean> {
    await collectMessages();
    await troubles.reconnectShop();
    await till.run('setOnlineStatus(true)');
    if (messages.at(-1)?.includes('нажмите «Регистрировать»')) await registerTerminal();
    if (visit.saleId) return till.refund(visit.saleId, visit.quantity).then(() => true);
    const isImpatient = !isFirst && !troubles.haveEnded();
    if (isImpatient && randomlyTrue(0.06)) return till.empty().then(() => false);
    if (await till.run('cart.length === 0')) await till.ring(visit.quantity);
    else if (messages.at(-1)?.includes('не меняя чек') && randomlyTrue(0.3))
      await till.ring(1).then(() => visit.quantity++);
    const way = isImpatient && randomlyTrue(0.12) ? 'cash' : visit.bank;
    visit.steps.push(way);
    await till.pay(way);
    return true;
  }

  async function reconnectShopAndReload(): Promise<void> {
    troubles.countTrouble('reload');
    visits.at(-1)!.steps.push('reload');
    await troubles.reconnectShop();
    await till.reload();
  }

  /** Answers the topmost window. Returns true if no window was open and no sale or refund is unfinished. */
  async function answerWindowAndCheckIdle(visit: CustomerVisit): Promise<boolean> {
    const shown = await till.shown();
    await collectMessages();
    const label = shown && chooseButton(shown, visit);
    if (label) {
      visit.steps.push(label);
      await till.run(
        `[...document.querySelectorAll('#${shown.id}.show button')].find((one) => one.textContent.trim() === '${label}')?.click()`,
      );
    }
    if (shown || (await till.run('isProcessingSale || isProcessingRefund'))) return false;
    return !(await till.handlers['get-sale-under-way']()).kept;
  }

  return {
    visits,
    messages,

    async serveCustomer(wanted: Omit<CustomerVisit, 'deals' | 'steps'>): Promise<void> {
      const visit: CustomerVisit = { ...wanted, deals: [], steps: [] };
      visits.push(visit);
      troubles.prepareNext(visit.bank, visit.saleId ? 'refund' : 'payment');
      for (let looks = 0, presses = 0; looks < MAX_STEPS; looks++) {
        if (await answerWindowAndCheckIdle(visit)) {
          visit.record = await findNewRecord();
          if (visit.record) return void knownRecords.add(visit.record);
          if (!(await startPaymentOrRefund(visit, presses++ === 0))) return;
          await troubles.advanceClock(0);
        } else if (!troubles.haveEnded() && randomlyTrue(0.012)) await reconnectShopAndReload();
        else await troubles.advanceClock(STEP_MS);
        // After a message that asks to give money back, wait two seconds: until then the till takes another
        // press for a double tap.
        if (ASKS_TO_GIVE_BACK.test(messages.at(-1) ?? '') && !(await till.run('isProcessingSale')))
          await troubles.advanceClock(2000);
      }
      const { deals, steps } = visit;
      const lastSteps = [deals.length, steps.slice(-20), messages.slice(-5), await till.shown()];
      throw new Error(`The till is stuck: ${JSON.stringify(lastSteps)}`);
    },

    /** No customer comes. The cashier answers the windows that the till opens meanwhile. */
    async wait(seconds: number): Promise<void> {
      for (let left = seconds; left > 0; left -= 5) {
        await troubles.advanceClock(5000);
        await answerWindowAndCheckIdle(visits.at(-1)!);
      }
    },
  };
}

export const mentionsAmount = (text: string, amount: number) =>
  new RegExp(`(?<!\\d ?)${String(amount).replace(/\B(?=(\d{3})+$)/g, ' ')} ₸`).test(
    text.replaceAll('\u00a0', ' '),
  );
