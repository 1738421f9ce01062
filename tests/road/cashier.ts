import type { Page } from 'playwright-core';
import type { Shop } from '../../practice-shop/server.ts';

/** What a cashier's hands do at the till: everything goes through the keys and the buttons of the page. */
export function cashierAt(page: Page) {
  return {
    async pair(shop: Shop): Promise<void> {
      await page.getByText('Подключить по коду').click();
      await page.keyboard.type(shop.pairingCode());
      await page.waitForURL('**/select_cashier.html', { timeout: 30_000 });
    },

    async signIn(name: string, pin: string): Promise<void> {
      await page.waitForURL('**/select_cashier.html', { timeout: 30_000 });
      await page.getByRole('button', { name }).click();
      await page.waitForURL('**/pin.html');
      await page.keyboard.type(pin);
      await page.waitForURL(/\/(pos|pos_offline\.html)$/);
      await page.locator('#shiftInfo').getByText('Смена открыта').waitFor();
    },

    /** The scanner is a keyboard that types a code in a breath. */
    async scan(...codes: string[]): Promise<void> {
      for (const code of codes) {
        await page.keyboard.type(code);
        await page.keyboard.press('Enter');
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
  };
}

export type CashierHands = ReturnType<typeof cashierAt>;
