/** All that goes wrong around the cashier: what customers do, what becomes of answers, and when the shop is gone. */
import type { Act, Deal } from '../../../practice-shop/counter/terminals/desk.ts';
import type { LineFault } from '../../../practice-shop/counter/terminals/line.ts';
import type { Bank, TerminalTill } from '../../pos/terminal-till.ts';

/**
 * Makes random trouble for a till with two bank terminals and a shop. `brew` clears the old faults
 * and draws new ones for one deal, and `customer` picks what the person at the terminal does, at
 * once or later through the `due` queue. Nothing in that queue runs until `pass` moves `now`
 * forward, and `pass` may also restart a terminal or unplug the shop. Once `calm` is called, no
 * new faults, restarts or unplugging are drawn, and customers go straight to card or QR.
 */
export const chance = (share: number) => Math.random() < share;
export const oneOf = <Thing>(things: readonly Thing[]) => things[Math.floor(Math.random() * things.length)]!;

const SPOILT: LineFault[] = ['lost-answer', 'cut', 'held', 'slow', 'not-json', 'cut-body', 'html-502'];
const moneyPaths = {
  kaspi: { payment: '/v2/payment', refund: '/v2/refund' },
  halyk: { payment: 'purchase', refund: 'refund' },
};
const otherPaths = {
  kaspi: ['/v2/status', '/v2/actualize'],
  halyk: ['preResp', 'cancel', 'getSpecialQR', 'echo'],
};

export type Weather = ReturnType<typeof createWeather>;

/** Its time is the page's, which runs much faster than the clock on the wall. */
export function createWeather(till: TerminalTill) {
  const counts: Record<string, number> = {};
  let now = 0;
  let due: { at: number; run(): unknown }[] = [];
  let isShopGone = false;
  let isCalm = false;

  const count = (what: string) => {
    counts[what] = (counts[what] ?? 0) + 1;
  };
  // The moment is drawn in page time: with `now` at 5000, `within(10, run)` falls between 5000 and
  // 15000.
  const within = (seconds: number, run: () => unknown) =>
    void due.push({ at: now + Math.random() * seconds * 1000, run });

  async function bringShopBack(): Promise<void> {
    if (isShopGone) await till.shop.plugIn();
    isShopGone = false;
  }

  function customer(bank: Bank, deal: Deal): void {
    const act = (what: Act) => {
      till[bank].act(what, deal);
      // The power goes before the answer does.
      if (!isCalm && chance(0.15)) void restart(bank);
    };
    const showsQr = deal.kind === 'payment' && chance(0.3);
    // 45% finish at once, a quarter of the other 55% (about 14%) decline, cancel or meet a silent
    // bank, and the remaining 41% first do one step and act again up to 20 seconds later.
    if (isCalm || chance(0.45)) act(showsQr ? 'qr' : 'card');
    else if (chance(0.25)) act(oneOf(['decline', 'cancel', 'bank-silent'] as const));
    else {
      act(showsQr ? (bank === 'halyk' && chance(0.5) ? 'leave-qr' : 'scan') : 'pin');
      within(20, () => act(chance(0.2) ? 'walk-away' : showsQr ? 'qr' : 'card'));
    }
  }

  const restarting = new Set<Bank>();
  async function restart(bank: Bank): Promise<void> {
    // A customer's act and `pass` can both ask for a restart, so one that is still running
    // swallows the second.
    if (restarting.has(bank)) return;
    count('terminal restarted');
    restarting.add(bank);
    await till[bank].restart();
    restarting.delete(bank);
  }

  function spoil(bank: Bank, path: string, fault: LineFault): void {
    count(fault);
    till[bank].misbehave({
      path,
      fault,
      times: moneyPaths[bank].payment === path ? 1 : oneOf([1, 2, 3]),
      delay: 100,
    });
  }

  return {
    counts,
    count,
    customer,
    bringShopBack,
    isCalm: () => isCalm,

    /** Lays out the troubles of the next payment or refund. */
    brew(bank: Bank, kind: Deal['kind']) {
      // Comes before the calm check, so that faults left from an earlier deal go even when no new
      // ones follow.
      for (const place of [till.kaspi, till.halyk, till.shop]) place.behave();
      if (isCalm) return;
      till.kaspi.manners.refusalsInData = chance(0.5);
      till.kaspi.manners.keepsWaiting = chance(0.5);
      till.halyk.manners.wrapsInData = chance(0.5);
      till.halyk.manners.tellsOfRunning = chance(0.5);
      till.halyk.manners.saysBusy = chance(0.5);
      till.halyk.manners.forgets = chance(0.8);
      if (chance(0.45)) spoil(bank, moneyPaths[bank][kind], oneOf(SPOILT));
      if (chance(0.3)) spoil(bank, oneOf(otherPaths[bank]), oneOf(SPOILT));
      if (chance(0.1)) spoil(bank, bank === 'kaspi' ? '/v2/status' : 'purchase', 'stale');
      if (chance(0.05)) till.kaspi.expireToken();
      if (chance(0.25)) {
        const fault = oneOf(['refuse', 'refuse', 'lost-answer', 'html-502'] as const);
        count(`shop: ${fault}`);
        till.shop.misbehave({
          path: kind === 'refund' ? '/api/pos/refund' : '/api/pos/sale',
          fault,
          status: 409,
          times: 1,
        });
      }
    },

    async pass(ms: number) {
      now += ms;
      const ripe = due.filter(({ at }) => at <= now);
      // The queue is split before the awaits, so what `within` adds while the ripe actions run
      // stays for a later pass.
      due = due.filter(({ at }) => at > now);
      for (const { run } of ripe) await run();
      if (chance(0.04)) for (const terminal of [till.kaspi, till.halyk]) terminal.release();
      if (!isCalm && chance(0.005)) await restart(oneOf(['kaspi', 'halyk']));
      if (!isCalm && !isShopGone && chance(0.005)) {
        count('shop gone');
        isShopGone = true;
        await till.shop.unplug();
        within(10, bringShopBack);
      }
      await till.pass(ms);
    },

    calm() {
      // What is already queued still runs, so an unplugged shop still comes back.
      isCalm = true;
    },
  };
}
