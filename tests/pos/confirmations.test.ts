/**
 * The till asks before it moves money, deletes something or loses the receipt. "No" and Escape cancel the
 * action.
 */
import { expect, test } from 'vitest';
import { addMilk, useStoreTills } from './store-till.ts';

const openTill = useStoreTills();

// biome-ignore format: a table
const questions: [ask: string, window: string, no: string][] = [
  ['exitPos()', 'exitConfirmModal', 'Отмена'],
  ['reloadPosInterface()', 'reloadConfirmModal', 'Отмена'],
  ['deletePendingReceipt(1)', 'pendDeleteModal', 'Отмена'],
  ['startCookingOrder(1)', 'deliveryConfirmModal', 'Отмена'],
  ['cancelDeliveryOrder(1)', 'deliveryCancelModal', 'Не отменять'],
  ['showHistoryModal().then(() => showSaleDetails(1)).then(openRefundModal).then(refundSelectAll)', 'refundModal', 'Отмена'],
  ['showHistoryModal().then(() => showDebtPaymentDetails(1)).then(openDebtFixMethodModal)', 'debtCancelModal', 'Назад'],
  [`openCreateCustomerModal(); for (const letter of 'Абай') ccPress(letter); submitCreateCustomer()`, 'customerDupWarnModal', 'Назад'],
  [`openChangePriceModal(0); changePriceNumpadPress('5')`, 'changePriceModal', 'Отмена'],
  [`openSupplyRequestModal().then(() => csrDeleteDraft(1))`, 'csrDeleteConfirmModal', 'Отмена'],
];

test('"no" and Escape change nothing on the receipt and send nothing to the shop', async () => {
  const item = { product_id: 1, quantity: 1, price: 480, total: 480 };
  // The window for a new price is one of the questions, so the shop must allow the cashier to edit
  // prices.
  const till = await openTill({
    desktop: false,
    settings: { pos_allow_price_edit: true },
    // The shift is opened first, then the requests run in the order of their keys. They create the
    // records that the questions address as number 1, and the customer whose name is typed again
    // to get the warning about a duplicate.
    async before(_, cashier) {
      await cashier.post('/api/shift/open', { opening_cash: 1000 });
      for (const [path, body] of Object.entries({
        'pos/sale': {
          operation_id: 'OP-1',
          items: [item],
          payment_method: 'cash',
          cash_amount: 480,
          received: 480,
        },
        'pos/hold-receipt': { items: [item] },
        'pos/delivery/create': { recipient_name: 'Гульнара', items: [item] },
        'pos/cashier-supply-request': {
          supplier_id: 1,
          requested_date: '2030-01-01',
          items: [{ product_id: 1, quantity: 1 }],
        },
        'customers/create': { name: 'Абай' },
        'customers/1/debt-payment': { amount: 500, payment_method: 'cash' },
      }))
        expect((await cashier.post(`/api/${path}`, body)).body, path).toMatchObject({ success: true });
    },
  });
  await addMilk(till);
  // GET requests are left out, because opening a window may load data. What counts is the receipt,
  // its total and each request that could change something in the shop.
  const cartAndRequests = async () => [
    await till.run('[cart, getCartTotal()]'),
    till.shop.requests.filter(({ method }) => method !== 'GET').map(({ path }) => path),
  ];
  for (const [ask, window, no] of questions) {
    for (const answer of [no, 'Escape']) {
      // All questions share one page, so windows left by the previous one are hidden first. The
      // void keeps the script from handing back the promise of a question that is still waiting
      // for its answer.
      await till.run(`for (const left of document.querySelectorAll('.modal-overlay.show')) left.classList.remove('show');
        void (() => { ${ask} })()`);
      await till.until(`${window}.classList.contains('show')`);
      // A quicker touch would be ignored as the second half of a double touch.
      await till.pass(1000);
      // Taken after the window has opened, so requests that were needed to get there don't count
      // against the answer.
      const before = await cartAndRequests();
      if (answer === no)
        await till.page.locator(`#${window}`).getByRole('button', { name: no, exact: true }).click();
      else await till.press(answer);
      // Gives a request that is sent with a delay the time to show up in the comparison.
      await till.pass(1000);
      expect(await cartAndRequests(), `${window}: ${answer}`).toEqual(before);
    }
  }
});
