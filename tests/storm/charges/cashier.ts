/**
 * A cashier who follows the screen. She is impatient: she cancels, presses again and takes cash without thinking.
 * But where the till tells her to look at the terminal before she answers, she looks, and answers truly.
 */
import type { Deal } from '../../../practice-shop/counter/terminals/desk.ts';
import type { Bank, Shown, TerminalTill } from '../../pos/terminal-till.ts';
import { chance, oneOf, type Weather } from './weather.ts';

/** One customer, who pays or gets money back. */
export interface Visit {
  bank: Bank;
  quantity: number;
  /** The sale that is given back. */
  saleId?: number;
  /** What was begun on the terminal for him, and how much the till had said by then. */
  deals: { deal: Deal; saidBefore: number }[];
  /** What she did, and each death of the page: a fault that comes once in thousands of customers leaves nothing else. */
  steps: string[];
  /** The operation id of its sale or refund. */
  record?: string;
}

const STEP_MS = 500;
const MOST_LOOKS = 3000;
/** After these words she gives the money back on the terminal's own menu. */
export const GIVE_BACK = /по прошлой попытке|ПРОШЛОГО покупателя/;

/** Keeps every toast and every window of the terminals, beyond the page's death. */
export const EARS = `{
  const hear = (text) => (sessionStorage.heard = JSON.stringify([...JSON.parse(sessionStorage.heard ?? '[]'), text]));
  new MutationObserver((changes) => {
    for (const node of changes.flatMap((change) => [...change.addedNodes])) {
      if (node.classList?.contains('toast')) hear(node.textContent);
      if (node.parentNode?.id === 'terminalConfirmText') hear(node.textContent);
      if (node.parentNode?.id === 'terminalActionError') {
        const isUnclear = terminalActionModal.classList.contains('unclear');
        hear(node.textContent + (isUnclear ? ' ⚠ ' + terminalActionAmount.textContent : ''));
      }
    }
  }).observe(document, { childList: true, subtree: true });
}`;

export function createCashier(till: TerminalTill, weather: Weather) {
  const visits: Visit[] = [];
  const said: string[] = [];
  const known = new Set<string>();
  const { database } = till.host;

  for (const bank of ['kaspi', 'halyk'] as const) {
    till[bank].customer((deal) => {
      visits.at(-1)!.deals.push({ deal, saidBefore: said.length });
      weather.customer(bank, deal);
    });
  }

  async function listen(): Promise<void> {
    said.push(
      ...(await till.run<string[]>(
        `[JSON.parse(sessionStorage.heard ?? '[]'), (sessionStorage.heard = '[]')][0]`,
      )),
    );
  }

  const isPaid = (bank: Bank, { number }: Deal) => till[bank].ledger.some((entry) => entry.number === number);
  // Only payments are given back. What is said meanwhile of another customer's undoes no refund of the same sum.
  const hasPaid = ({ bank, deals, saleId }: Visit) =>
    deals.some(
      ({ deal, saidBefore }) =>
        isPaid(bank, deal) &&
        (saleId !== undefined ||
          !said.slice(saidBefore).some((text) => GIVE_BACK.test(text) && names(text, deal.amount))),
    );
  const isAtIt = ({ bank, deals }: Visit) =>
    deals.some(({ deal }) => deal === till[bank].running() || deal.bill === 'NEW');

  function answerTo({ id, text, buttons }: Shown, visit: Visit): string | undefined {
    const offered = (pattern: RegExp) => buttons.find((label) => pattern.test(label));
    if (id === 'terminalWaitModal') return !weather.isCalm() && chance(0.08) ? buttons[0] : undefined;
    if (id === 'terminalConfirmModal') {
      const last = visit.deals.at(-1);
      const isHis = last && isPaid(visit.bank, last.deal);
      return offered(/Понятно|записать/) ?? offered(isHis ? /^Да/ : /^Нет|Отмена/);
    }
    if (offered(/Проверить/) && chance(0.4)) return offered(/Проверить/);
    if (!/мог уже|не сообщил, чем/.test(text)) {
      // The terminal refuses what it has given back before, and its slip lies there.
      const isGivenBack = visit.saleId !== undefined && hasPaid(visit);
      return (isGivenBack && offered(/Возврат сделан/)) || oneOf([offered(/Повторить/), offered(/Отменить/)]);
    }
    if (chance(0.15)) return offered(/Отменить/);
    if (hasPaid(visit)) return offered(/Клиент оплатил|Без терминала|Возврат сделан/);
    return isAtIt(visit) ? undefined : offered(/Повторить/);
  }

  /** A sale or refund that was not there before, with the shop or on the computer. */
  async function newRecord(): Promise<string | undefined> {
    const all = [
      ...till.sales(),
      ...till.refunds(),
      ...(await database.getUnsyncedSales()),
      ...(await database.getUnsyncedRefunds()),
    ];
    return all.map(({ operation_id }) => String(operation_id)).find((id) => !known.has(id));
  }

  /** The new token was lost on its way, and the old one is void: only she can help, as the till tells her. */
  async function register(): Promise<void> {
    await till.press('Escape');
    await till.run('openTerminalSettings()');
    await till.page
      .locator('#terminalSettingsModal')
      .getByRole('button', { name: 'Регистрировать', exact: true })
      .click();
    for (let looks = 0; looks < 10; looks++) await weather.pass(STEP_MS);
    await till.run('closeTerminalSettingsModal()');
  }

  /** False when the customer has had enough. */
  async function press(visit: Visit, isFirst: boolean): Promise<boolean> {
    await listen();
    await weather.bringShopBack();
    await till.run('setOnlineStatus(true)');
    if (said.at(-1)?.includes('нажмите «Регистрировать»')) await register();
    if (visit.saleId) return till.refund(visit.saleId, visit.quantity).then(() => true);
    const isImpatient = !isFirst && !weather.isCalm();
    if (isImpatient && chance(0.06)) return till.empty().then(() => false);
    if (await till.run('cart.length === 0')) await till.ring(visit.quantity);
    else if (said.at(-1)?.includes('не меняя чек') && chance(0.3))
      await till.ring(1).then(() => visit.quantity++);
    const way = isImpatient && chance(0.12) ? 'cash' : visit.bank;
    visit.steps.push(way);
    await till.pay(way);
    return true;
  }

  async function crash(): Promise<void> {
    weather.count('reload');
    visits.at(-1)!.steps.push('reload');
    await weather.bringShopBack();
    await till.reload();
  }

  /** Answers the window on top, if there is one; says whether the till is free. */
  async function look(visit: Visit): Promise<boolean> {
    const shown = await till.shown();
    await listen();
    const label = shown && answerTo(shown, visit);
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
    said,

    async serve(wanted: Omit<Visit, 'deals' | 'steps'>): Promise<void> {
      const visit: Visit = { ...wanted, deals: [], steps: [] };
      visits.push(visit);
      weather.brew(visit.bank, visit.saleId ? 'refund' : 'payment');
      for (let looks = 0, presses = 0; looks < MOST_LOOKS; looks++) {
        if (await look(visit)) {
          visit.record = await newRecord();
          if (visit.record) return void known.add(visit.record);
          if (!(await press(visit, presses++ === 0))) return;
          await weather.pass(0);
        } else if (!weather.isCalm() && chance(0.012)) await crash();
        else await weather.pass(STEP_MS);
        // A warning needs its two seconds.
        if (GIVE_BACK.test(said.at(-1) ?? '') && !(await till.run('isProcessingSale')))
          await weather.pass(2000);
      }
      throw new Error(`The till is stuck: ${JSON.stringify([await till.shown(), said.slice(-5)])}`);
    },

    /** Nobody comes, and she reads what the till finds meanwhile. */
    async wait(seconds: number): Promise<void> {
      for (let left = seconds; left > 0; left -= 5) {
        await weather.pass(5000);
        await look(visits.at(-1)!);
      }
    },
  };
}

export const names = (text: string, amount: number) =>
  new RegExp(`(?<!\\d ?)${String(amount).replace(/\B(?=(\d{3})+$)/g, ' ')} ₸`).test(
    text.replaceAll('\u00a0', ' '),
  );
