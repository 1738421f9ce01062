import type { Page } from 'playwright-core';
import { pause } from '../../app/pause.ts';
import type { Shop } from '../../practice-shop/server.ts';

/**
 * If the same code comes sooner, the till takes it for an echo of the scanner. No cashier is so quick,
 * but a test is.
 */
const SAME_CODE_PAUSE_MS = 120;
let lastScan = { code: '', at: 0 };

/** What a cashier does at the till. It uses only the keys and the buttons of the page. */
export function cashierAt(page: Page) {
  /** Don't use `waitForURL`: it fails when the host replaces one navigation of the page with another. */
  async function arriveAt(address: RegExp, withinMs = 30_000): Promise<void> {
    const deadline = Date.now() + withinMs;
    while (!address.test(page.url())) {
      if (Date.now() > deadline)
        throw new Error(`The till stays at ${page.url()} and does not reach ${address}`);
      await page.waitForTimeout(50);
    }
  }

  return {
    arriveAt,

    async pair(shop: Shop): Promise<void> {
      await page.getByText('Подключить по коду').click();
      await page.keyboard.type(shop.pairingCode());
      // The till first downloads the whole catalogue, and a benchmark has a large one.
      await arriveAt(/select_cashier\.html$/, 60_000);
    },

    async signIn(name = 'Айгерим Сулейменова', pin = '1111'): Promise<void> {
      await arriveAt(/select_cashier\.html$/);
      await page.getByRole('button', { name }).click();
      await arriveAt(/pin\.html$/);
      await page.getByText('Введите PIN-код').waitFor();
      await page.keyboard.type(pin);
      await arriveAt(/\/(pos|pos_offline\.html)$/);
      await page.locator('#shiftInfo').getByText('Смена открыта').waitFor();
    },

    /** The scanner is a keyboard that types a code very quickly. */
    async scan(...codes: string[]): Promise<void> {
      for (const code of codes) {
        if (code === lastScan.code) await pause(Math.max(0, lastScan.at + SAME_CODE_PAUSE_MS - Date.now()));
        await page.keyboard.type(code);
        await page.keyboard.press('Enter');
        lastScan = { code, at: Date.now() };
      }
    },

    async receiptHas(lines: number): Promise<void> {
      await page.locator(`#cartItems .cart-row:nth-of-type(${lines})`).waitFor();
    },

    async pay(method: 'Наличная' | 'Безналичная' | 'Смешанная', cashPart?: string): Promise<void> {
      await page.keyboard.press('F12');
      const window = page.locator('#paymentModal.show');
      await window.getByRole('button', { name: method, exact: true }).click();
      if (cashPart) await page.keyboard.type(cashPart);
      else if (method === 'Наличная') await window.getByText('БЕЗ СДАЧИ').click();
      await window.locator('#paymentPayBtn').click();
      await page.locator('#cartItems .cart-empty').waitFor();
    },

    async giveDiscount(percent: string): Promise<void> {
      await page.locator('#discountBtn').click();
      await page.keyboard.type(percent);
      await page.locator('#cartDiscountModal.show .btn-main').click();
    },

    /** Finds a sale in the history by its receipt number and opens it. Returns whether it can be refunded. */
    async findReceipt(number: string): Promise<boolean> {
      await page.getByRole('button', { name: 'История', exact: true }).click();
      await page.keyboard.type(number);
      await page.keyboard.press('Enter');
      await page.locator('.history-row:only-child', { hasText: number }).click();
      await page.locator('#historyDetailId', { hasText: number }).waitFor();
      return page.locator('#btnOpenRefund').isEnabled();
    },

    /**
     * Refunds the sale that is open in the history, or only its first line. Returns the cash that the window
     * told the cashier to pay out. `onTerminal` is the sum that the cashier must return on the terminal by
     * hand.
     */
    async refund(what: 'all' | 'first line', onTerminal?: string): Promise<number> {
      await page.locator('#btnOpenRefund').click();
      const window = page.locator('#refundModal.show');
      await window
        .getByText(what === 'all' ? 'Вернуть всё' : '+ Вернуть')
        .first()
        .click();
      const [cash = ''] = await window
        .locator('#refundMethodSplit .figure', { hasText: 'Наличными' })
        .allTextContents();
      await window.locator('#refundSubmitBtn').click();
      if (onTerminal) {
        await page.getByText(`верните ${onTerminal} на терминале`).waitFor();
        await page.getByRole('button', { name: 'Возврат сделан на терминале' }).click();
      }
      await window.waitFor({ state: 'hidden' });
      await page.keyboard.press('Escape');
      return Number(cash.replace(/\D/g, ''));
    },

    async sellOnDebt(customer: string): Promise<void> {
      await page.keyboard.press('F12');
      await page.locator('#paymentTabDebt').click();
      await page.locator('#customerTiles').getByText(customer).click();
      await page.getByRole('button', { name: 'Записать в долг' }).click();
      await page.locator('#cartItems .cart-empty').waitFor();
    },

    /** Takes a repayment in cash. Returns the debt that the till showed before. */
    async takeRepayment(customer: string, amount: string): Promise<number> {
      await page.getByText('ДОП. ФУНКЦИИ').click();
      await page.getByText('Погасить долг клиента').click();
      const window = page.locator('#debtPaymentModal.show');
      await window.locator('#debtPaymentCustomers').getByText(customer).click();
      const debt = await window.locator('#debtPaymentDebt').innerText();
      for (const digit of amount) await window.getByRole('button', { name: digit, exact: true }).click();
      await window.getByRole('button', { name: 'ПОГАСИТЬ' }).click();
      await window.waitFor({ state: 'hidden' });
      return Number(debt.replace(/\D/g, ''));
    },

    /**
     * Corrects a repayment in the history: presses one of the two buttons on its card, then the buttons
     * `choices` in the dialog.
     */
    async correctRepayment(
      id: number,
      button: 'Отменить' | 'Исправить оплату',
      ...choices: string[]
    ): Promise<void> {
      await page.getByRole('button', { name: 'История', exact: true }).click();
      await page.locator(`[data-dp-id="${id}"]`).click();
      await page.locator('#historyDetails').getByRole('button', { name: button, exact: true }).click();
      for (const name of [...choices, 'Готово'])
        await page.locator('#debtCancelModal').getByRole('button', { name }).click();
      await page.keyboard.press('Escape');
    },

    /** Takes money out of the drawer for the first purpose of the list. */
    async takeOut(amount: string): Promise<void> {
      await page.getByText('ДОП. ФУНКЦИИ').click();
      await page.getByRole('button', { name: 'Внос / Вынос' }).click();
      const window = page.locator('#cashOpsModal.show');
      await window.getByRole('button', { name: 'Изъятие' }).click();
      await window.locator('#cashOpsPurposeChips button').first().click();
      for (const digit of amount) await window.getByRole('button', { name: digit, exact: true }).click();
      await window.locator('#cashOpsSubmitBtn').click();
      await window.waitFor({ state: 'hidden' });
    },

    /** Counts the cash and closes the shift, without a salary. The report stays open until `readReport`. */
    async closeShift(counted: number): Promise<void> {
      await page.getByRole('button', { name: 'Смена', exact: true }).click();
      await page.getByRole('button', { name: 'Пропустить' }).click();
      await page.keyboard.type(String(counted));
      await page.getByRole('button', { name: 'СДАТЬ СМЕНУ' }).click();
    },

    async readReport(): Promise<void> {
      await page.getByText('Расхождений нет', { exact: true }).waitFor();
      await page.getByRole('button', { name: 'К выбору кассира' }).click();
    },
  };
}

export type CashierActions = ReturnType<typeof cashierAt>;
