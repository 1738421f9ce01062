import { parseArgs } from 'node:util';
import { startShiftTills } from '../../pos/shift-till.ts';
import { openTerminalTill, type TerminalTill } from '../../pos/terminal-till.ts';
import { type CustomerVisit, createCashier, RECORD_MESSAGES_SCRIPT } from './cashier.ts';
import { compareCharges } from './compare.ts';
import { createTroubles, randomItem, randomlyTrue } from './troubles.ts';

const BANKS = ['kaspi', 'halyk'] as const;

/** Without enough card payments, the storm would succeed without testing anything. */
const MIN_CARD_RECORDS = 6;

/**
 * A day of card sales and refunds on both terminals. Answers are held back, lost, late or repeated, the page
 * is reloaded, and the shop's server disappears. Afterwards the terminals' ledgers and the shop's records
 * must agree exactly, except for money that the till has reported in a message.
 */
export async function runChargeStorm({ customers }: { customers: number }) {
  const started = Date.now();
  const { log, error } = console;
  // Switch the console off, because the host writes two lines for each request.
  Object.assign(console, { log() {}, error() {} });
  const tills = await startShiftTills();
  try {
    const till = await openTerminalTill(tills, { script: RECORD_MESSAGES_SCRIPT });
    const troubles = createTroubles(till);
    const cashier = createCashier(till, troubles);
    const { visits, messages } = cashier;
    for (
      let served = 0;
      served < customers || compareCharges(till, visits, messages).recorded < MIN_CARD_RECORDS;
      served++
    )
      await cashier.serveCustomer(chooseNextCustomer(till));

    troubles.end();
    await cashier.wait(320);
    // If a reloaded page has left a payment open, the till finds it at the next payment.
    for (const bank of BANKS) await cashier.serveCustomer({ bank, quantity: 1 });
    await troubles.reconnectShop();
    await till.host.uploads.uploadAll();
    return {
      sales: till.sales().length,
      refunds: till.refunds().length,
      troubles: troubles.counts,
      seconds: Math.round((Date.now() - started) / 1000),
      ...compareCharges(till, visits, messages),
    };
  } finally {
    Object.assign(console, { log, error });
    await tills.stop();
  }
}

const refundedSales = new Set<unknown>();

/** Uses only a few different sums, so that one customer's payment can fit the next customer's receipt. */
function chooseNextCustomer(till: TerminalTill): Omit<CustomerVisit, 'deals' | 'steps'> {
  const sale = till
    .sales()
    .find((one) => one.terminal_transaction_id && !refundedSales.has(one.operation_id));
  if (!sale || randomlyTrue(0.75)) return { bank: randomItem(BANKS), quantity: randomItem([2, 3, 4, 7]) };
  refundedSales.add(sale.operation_id);
  return {
    bank: BANKS[Number(sale.payment_terminal_id) - 1]!,
    quantity: randomItem([1, 2]),
    saleId: sale.id,
  };
}

if (import.meta.main) {
  const { values } = parseArgs({ options: { customers: { type: 'string', default: '300' } } });
  const { doubled, lost, unfounded, ...report } = await runChargeStorm({
    customers: Number(values.customers),
  });
  console.log(report);
  for (const [fault, cases] of Object.entries({ doubled, lost, unfounded })) {
    console.log(`${fault}: ${cases.length}`, ...cases.map((one) => `\n${one}`));
    if (cases.length > 0) process.exitCode = 1;
  }
}
