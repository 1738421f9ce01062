/**
 * All that goes wrong around the cashier: what customers do, what happens to answers, and when the shop's
 * server is gone.
 */
import type { CustomerAct, Deal } from '../../../practice-shop/counter/terminals/desk.ts';
import type { TerminalFault } from '../../../practice-shop/counter/terminals/terminal-port.ts';
import type { Bank, TerminalTill } from '../../pos/terminal-till.ts';

export const randomlyTrue = (share: number) => Math.random() < share;
/**
 * The list must not be empty: for an empty one, the result is undefined in spite of its type.
 */
export const randomItem = <Thing>(things: readonly Thing[]) =>
  things[Math.floor(Math.random() * things.length)]!;

const ANSWER_FAULTS: TerminalFault[] = [
  'lost-answer',
  'cut',
  'held',
  'slow',
  'not-json',
  'cut-body',
  'html-502',
];
const moneyPaths = {
  kaspi: { payment: '/v2/payment', refund: '/v2/refund' },
  halyk: { payment: 'purchase', refund: 'refund' },
};
const otherPaths = {
  kaspi: ['/v2/status', '/v2/actualize'],
  halyk: ['preResp', 'cancel', 'getSpecialQR', 'echo'],
};

export type Troubles = ReturnType<typeof createTroubles>;

/** Times are measured by the page's clock, which runs much faster than the real time. */
export function createTroubles(till: TerminalTill) {
  const counts: Record<string, number> = {};
  let now = 0;
  // `at` is in milliseconds of the page's clock, the same scale as `now`.
  let plannedActions: { at: number; run(): unknown }[] = [];
  let isShopGone = false;
  let haveEnded = false;

  const countTrouble = (what: string) => {
    counts[what] = (counts[what] ?? 0) + 1;
  };
  // With `now` at 4000 and 20 seconds, the action falls due between 4000 and 24000. It runs in the
  // first `advanceClock` call that reaches that time.
  const runAtRandomTimeWithin = (seconds: number, run: () => unknown) =>
    void plannedActions.push({ at: now + Math.random() * seconds * 1000, run });

  // Both the cashier and a planned action call this. The flag makes the later call do nothing if
  // the shop is already back.
  async function reconnectShop(): Promise<void> {
    if (isShopGone) await till.shop.plugIn();
    isShopGone = false;
  }

  function actAsCustomer(bank: Bank, deal: Deal): void {
    const actAndMaybeRestart = (what: CustomerAct) => {
      till[bank].act(what, deal);
      // Sometimes the terminal loses its power before it has sent the answer.
      if (!haveEnded && randomlyTrue(0.15)) void restartTerminal(bank);
    };
    const showsQr = deal.kind === 'payment' && randomlyTrue(0.3);
    // While troubles last, 45% of customers pay at once, about 14% (0.55 × 0.25) fail, and the
    // other 41% or so act in two steps. After `end()`, each new customer pays at once.
    if (haveEnded || randomlyTrue(0.45)) actAndMaybeRestart(showsQr ? 'qr' : 'card');
    else if (randomlyTrue(0.25))
      actAndMaybeRestart(randomItem(['decline', 'cancel', 'bank-silent'] as const));
    else {
      actAndMaybeRestart(showsQr ? (bank === 'halyk' && randomlyTrue(0.5) ? 'leave-qr' : 'scan') : 'pin');
      runAtRandomTimeWithin(20, () =>
        actAndMaybeRestart(randomlyTrue(0.2) ? 'walk-away' : showsQr ? 'qr' : 'card'),
      );
    }
  }

  // Restarts come from customers and from the clock, partly without being awaited. The set
  // prevents a second restart of a terminal while its first is still running.
  const restarting = new Set<Bank>();
  async function restartTerminal(bank: Bank): Promise<void> {
    if (restarting.has(bank)) return;
    countTrouble('terminal restarted');
    restarting.add(bank);
    await till[bank].restart();
    restarting.delete(bank);
  }

  // A fault on the payment path hits one request. On other paths, including refunds, it hits one
  // to three.
  function planAnswerFault(bank: Bank, path: string, fault: TerminalFault): void {
    countTrouble(fault);
    till[bank].misbehave({
      path,
      fault,
      times: moneyPaths[bank].payment === path ? 1 : randomItem([1, 2, 3]),
      delay: 100,
    });
  }

  return {
    counts,
    countTrouble,
    actAsCustomer,
    reconnectShop,
    // A function, because a plain property would keep the value false from when this object was
    // created.
    haveEnded: () => haveEnded,

    /** Chooses the troubles for the next payment or refund. */
    prepareNext(bank: Bank, kind: Deal['kind']) {
      // Clears the faults left from the previous customer, also after `end()`, so that the last
      // customers meet none of them.
      for (const place of [till.kaspi, till.halyk, till.shop]) place.behave();
      if (haveEnded) return;
      till.kaspi.manners.refusalsInData = randomlyTrue(0.5);
      till.kaspi.manners.keepsWaiting = randomlyTrue(0.5);
      till.halyk.manners.wrapsInData = randomlyTrue(0.5);
      till.halyk.manners.tellsOfRunning = randomlyTrue(0.5);
      till.halyk.manners.saysBusy = randomlyTrue(0.5);
      till.halyk.manners.forgets = randomlyTrue(0.8);
      if (randomlyTrue(0.45)) planAnswerFault(bank, moneyPaths[bank][kind], randomItem(ANSWER_FAULTS));
      if (randomlyTrue(0.3)) planAnswerFault(bank, randomItem(otherPaths[bank]), randomItem(ANSWER_FAULTS));
      if (randomlyTrue(0.1)) planAnswerFault(bank, bank === 'kaspi' ? '/v2/status' : 'purchase', 'stale');
      if (randomlyTrue(0.05)) till.kaspi.expireToken();
      if (randomlyTrue(0.25)) {
        // 'refuse' is listed twice, so it is chosen half of the time.
        const fault = randomItem(['refuse', 'refuse', 'lost-answer', 'html-502'] as const);
        countTrouble(`shop: ${fault}`);
        till.shop.misbehave({
          path: kind === 'refund' ? '/api/pos/refund' : '/api/pos/sale',
          fault,
          status: 409,
          times: 1,
        });
      }
    },

    async advanceClock(ms: number) {
      now += ms;
      // Due actions leave the list before they run, so that none runs twice.
      const dueActions = plannedActions.filter(({ at }) => at <= now);
      plannedActions = plannedActions.filter(({ at }) => at > now);
      for (const { run } of dueActions) await run();
      if (randomlyTrue(0.04)) for (const terminal of [till.kaspi, till.halyk]) terminal.release();
      // Rolled once per call, not per second: with steps of 500 ms, 0.005 means about one restart
      // in 100 seconds of the page's clock.
      if (!haveEnded && randomlyTrue(0.005)) await restartTerminal(randomItem(['kaspi', 'halyk']));
      if (!haveEnded && !isShopGone && randomlyTrue(0.005)) {
        countTrouble('shop gone');
        isShopGone = true;
        await till.shop.unplug();
        runAtRandomTimeWithin(10, reconnectShop);
      }
      await till.pass(ms);
    },

    end() {
      // Only stops new troubles. Actions already planned still run, among them the one that
      // reconnects the shop.
      haveEnded = true;
    },
  };
}
