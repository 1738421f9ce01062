/** The practice shop's page before both practice terminals, over the host's real channels and database. */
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

/** What the terminal's window on top says and offers; null while none is open. */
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
  const idle = () => till.until('!isProcessingSale && !isProcessingRefund');

  return Object.assign(till, {
    kaspi,
    halyk,
    host,
    handlers,
    shown,
    idle,
    /** Milk at 500 ₸. */
    ring: (quantity = 10) =>
      till.run(`closePaymentModal(); addToCart({ ...${JSON.stringify(milk)}, _fixed_qty: ${quantity} })`),
    empty: () => till.run('closePaymentModal(); cart = []; renderCart()'),

    /** Presses "ОПЛАТА", and does not wait for its end. */
    async pay(by: Bank | 'cash') {
      const account = `document.querySelector('[data-account="${by === 'kaspi' ? 1 : 2}"]').click()`;
      await till.run(`(async () => {
        if (!paymentModal.classList.contains('show')) await openPaymentModal();
        ${by === 'cash' ? `selectPaymentMethod('cash')` : `selectPaymentMethod('card'); ${account}`};
        completeSale();
      })()`);
    },

    /** Presses "Оформить возврат" for so many of the sale's milk, and does not wait for its end. */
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

    /** Waits for these words in a terminal's window, and answers that. The page's time moves `step` ms at each look. */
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
    hear: (words: string, step?: number) =>
      till.until(`said.some((text) => text.includes(${JSON.stringify(words)}))`, step),

    /** Touches a button of the terminal's window on top, as soon as it is there and free. */
    async choose(label: string) {
      await till.until(`${READ_TOP_WINDOW}?.buttons.includes('${label}')`);
      // She reads first. Any quicker, this would be the second half of a double touch.
      await till.pass(700);
      await page
        .locator(`#${(await shown())!.id}`)
        .getByRole('button', { name: label, exact: true })
        .click();
    },

    /** All that is kept for the next page, by the host or by the browser. */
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
