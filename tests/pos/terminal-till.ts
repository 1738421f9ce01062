/**
 * Opens the POS page of a practice shop with both practice terminals. A real host with a real database
 * answers the requests for terminals, sales and refunds.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { requests } from '../../app/bridge/contract.ts';
import { pathOf } from '../../app/bridge/declare.ts';
import { createTestHost } from '../../app/test-host.ts';
import { connectTerminals } from '../../practice-shop/counter/terminals/connect.ts';
import { createHalyk } from '../../practice-shop/counter/terminals/halyk.ts';
import { createKaspi } from '../../practice-shop/counter/terminals/kaspi.ts';
import type { Shop } from '../../practice-shop/server.ts';
import type { ShiftTillOptions, ShiftTills } from './shift-till.ts';

const REAL_REQUESTS =
  /terminal-|sale-under-way|^save-o(ff|n)line-(sale|refund)$|^get-offline-(refunds|sales-history)$/;
const MILK_BARCODE = '4870004110250';

export type Bank = 'kaspi' | 'halyk';
export type TerminalTill = Awaited<ReturnType<typeof openTerminalTill>>;

/** The text and the buttons of the topmost terminal window, or null while none is open. */
const READ_TOP_WINDOW = `(() => {
  const open = [terminalConfirmModal, terminalActionModal, terminalWaitModal].find((one) => one.classList.contains('show'));
  const buttons = [...(open?.querySelectorAll('button') ?? [])].filter((one) => !one.disabled);
  return open ? { id: open.id, text: open.innerText.replace(/\\s+/g, ' '), buttons: buttons.map((one) => one.textContent.trim()) } : null;
})()`;

export interface Shown {
  id: string;
  text: string;
  buttons: string[];
}

export async function openTerminalTill(tills: ShiftTills, options: ShiftTillOptions = {}) {
  const [kaspi, halyk] = [await createKaspi(), await createHalyk()];
  const userDataPath = mkdtempSync(join(tmpdir(), 'torvel-terminals-'));
  const { host, handlers } = createTestHost({ userDataPath });
  await host.database.init();
  const realMethods = Object.entries(requests)
    .filter(([name]) => REAL_REQUESTS.test(name))
    .map(([name, how]) => [pathOf(name, how as object, false), handlers[name as keyof typeof handlers]]);

  const till = await tills.open({
    desktop: true,
    host: Object.fromEntries(realMethods),
    ...options,
    async before(shop, cashier) {
      const { shop_code, token } = shop.settings();
      host.config.save({
        ...host.config.load(),
        server_url: shop.url,
        shop_code,
        token,
        cash_register_id: 1,
      });
      connectTerminals(shop, { kaspi, halyk });
      shop.db.prepare('UPDATE products SET price = 500 WHERE barcode = ?').run(MILK_BARCODE);
      shop.add({}, async () => {
        await Promise.all([kaspi.close(), halyk.close(), host.database.close()]);
        rmSync(userDataPath, { recursive: true, force: true });
      });
      await options.before?.(shop, cashier);
    },
  });
  const { page, shop } = till;
  const waitUntilReady = () => till.until('currentShift && getTerminals().length');
  await waitUntilReady();
  const milk = shop.db.prepare('SELECT * FROM products WHERE barcode = ?').get(MILK_BARCODE);
  const shown = () => till.run<Shown | null>(READ_TOP_WINDOW);
  /** Waits until no sale and no refund is being processed. */
  const idle = () => till.until('!isProcessingSale && !isProcessingRefund');

  return Object.assign(till, {
    kaspi,
    halyk,
    host,
    handlers,
    shown,
    idle,
    /** Puts milk on the receipt, at 500 ₸ a pack. */
    ring: (quantity = 10) =>
      till.run(`closePaymentModal(); addToCart({ ...${JSON.stringify(milk)}, _fixed_qty: ${quantity} })`),
    /** Deletes all lines of the receipt. */
    empty: () => till.run('closePaymentModal(); cart = []; renderCart()'),

    /** Chooses how to pay and presses "ОПЛАТА". Does not wait until the payment has ended. */
    async pay(by: Bank | 'cash') {
      const account = `document.querySelector('[data-account="${by === 'kaspi' ? 1 : 2}"]').click()`;
      await till.run(`(async () => {
        if (!paymentModal.classList.contains('show')) await openPaymentModal();
        ${by === 'cash' ? `selectPaymentMethod('cash')` : `selectPaymentMethod('card'); ${account}`};
        completeSale();
      })()`);
    },

    /**
     * Presses "Оформить возврат" for this quantity of milk, or for the whole sale. Does not wait until the
     * refund has ended.
     */
    async refund(saleId: number, quantity?: number) {
      await till.run(`(async () => {
        closeRefundModal();
        await showSaleDetails(${saleId});
        await openRefundModal();
        refundSelectAll();
        ${quantity ? `setRefundQty(0, ${quantity});` : ''}
        submitRefund();
      })()`);
    },

    /**
     * Waits until a terminal window shows these words, and returns its content. Between two checks the page's
     * time moves on by `step` ms.
     */
    async see(words: string, step?: number): Promise<Shown> {
      await till
        .until(`${READ_TOP_WINDOW}?.text.includes(${JSON.stringify(words)})`, step)
        .catch(async (error) => {
          throw new Error(`Instead of "${words}": ${JSON.stringify([await shown(), await till.said()])}`, {
            cause: error,
          });
        });
      return (await shown())!;
    },
    /** Waits for a notice with these words. */
    hear: (words: string, step?: number) =>
      till.until(`said.some((text) => text.includes(${JSON.stringify(words)}))`, step),

    /** Touches this button of the topmost terminal window as soon as it is enabled. */
    async choose(label: string) {
      await till.until(`${READ_TOP_WINDOW}?.buttons.includes('${label}')`);
      // A quicker touch would be ignored as the second half of a double touch.
      await till.pass(700);
      await page
        .locator(`#${(await shown())!.id}`)
        .getByRole('button', { name: label, exact: true })
        .click();
    },

    /** The notes about terminal operations that the host or the browser keeps for the next page. */
    async notes(): Promise<object[]> {
      const names = JSON.stringify(['open', 'unclaimed', 'charges', 'refunds']);
      return till.run(`Promise.all(${names}.map(async (name) => window.DesktopBridge
        ? (await DesktopBridge.getTerminalNotes(name)).notes
        : JSON.parse(localStorage['posTerminalNotes:' + name] ?? '[]'))).then((lists) => lists.flat())`);
    },

    async reload() {
      await page.reload();
      await waitUntilReady();
    },
    sales: () => readBookedRecords(shop, 'sales'),
    refunds: () => readBookedRecords(shop, 'refunds'),
  });
}

export interface BookedRecord {
  id: number;
  total: number;
  card_amount?: number;
  payment_method?: string;
  terminal_transaction_id?: string | null;
  [field: string]: unknown;
}

function readBookedRecords(shop: Shop, table: 'sales' | 'refunds'): BookedRecord[] {
  const rows = shop.db.prepare(`SELECT * FROM ${table} ORDER BY id`).all();
  return rows.map(({ sent, ...row }) => ({ ...JSON.parse(String(sent)), ...row }));
}
