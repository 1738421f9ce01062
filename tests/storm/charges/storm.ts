import { parseArgs } from 'node:util';
import { startShiftTills } from '../../pos/shift-till.ts';
import { openTerminalTill, type TerminalTill } from '../../pos/terminal-till.ts';
import { createCashier, EARS, type Visit } from './cashier.ts';
import { compare } from './compare.ts';
import { chance, createWeather, oneOf } from './weather.ts';

const BANKS = ['kaspi', 'halyk'] as const;

/** Without payments by card a calm day would pass, too. */
const ENOUGH = 6;

/**
 * A day of card sales and refunds on both terminals, whose answers are held, lost, late and repeated, while the page
 * dies and the shop's server goes. Afterwards the terminals' ledgers and the shop's records must agree to the tenge,
 * apart from what the till has said aloud.
 */
export async function chargeStorm({ customers }: { customers: number }) {
  const started = Date.now();
  const { log, error } = console;
  // The host's channels write two lines for each request.
  Object.assign(console, { log() {}, error() {} });
  const tills = await startShiftTills();
  try {
    const till = await openTerminalTill(tills, { script: EARS });
    const weather = createWeather(till);
    const cashier = createCashier(till, weather);
    const { visits, said } = cashier;
    for (let served = 0; served < customers || compare(till, visits, said).recorded < ENOUGH; served++)
      await cashier.serve(nextCustomer(till));

    weather.calm();
    await cashier.wait(320);
    // What a dead page has left open comes to light at the next payment.
    for (const bank of BANKS) await cashier.serve({ bank, quantity: 1 });
    await weather.bringShopBack();
    await till.host.uploads.uploadAll();
    return {
      sales: till.sales().length,
      refunds: till.refunds().length,
      troubles: weather.counts,
      seconds: Math.round((Date.now() - started) / 1000),
      ...compare(till, visits, said),
    };
  } finally {
    Object.assign(console, { log, error });
    await tills.stop();
  }
}

const givenBack = new Set<unknown>();

/** Few sums, so that one customer's charge fits the next one's receipt. */
function nextCustomer(till: TerminalTill): Omit<Visit, 'deals' | 'steps'> {
  const sale = till.sales().find((one) => one.terminal_transaction_id && !givenBack.has(one.operation_id));
  if (!sale || chance(0.75)) return { bank: oneOf(BANKS), quantity: oneOf([2, 3, 4, 7]) };
  givenBack.add(sale.operation_id);
  return { bank: BANKS[Number(sale.payment_terminal_id) - 1]!, quantity: oneOf([1, 2]), saleId: sale.id };
}

if (import.meta.main) {
  const { values } = parseArgs({ options: { customers: { type: 'string', default: '300' } } });
  const { doubled, lost, unfounded, ...report } = await chargeStorm({ customers: Number(values.customers) });
  console.log(report);
  for (const [fault, cases] of Object.entries({ doubled, lost, unfounded })) {
    console.log(`${fault}: ${cases.length}`, ...cases.map((one) => `\n${one}`));
    if (cases.length > 0) process.exitCode = 1;
  }
}
