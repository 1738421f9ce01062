/** What happens to the money in a practice terminal of either bank. What happens to its answers is `line.ts`. */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';

/** What the customer does. After "pin" and "scan" the terminal goes on waiting for him. */
export type Act =
  | 'card'
  | 'qr'
  | 'decline'
  | 'cancel'
  | 'walk-away'
  | 'pin'
  | 'scan'
  /** The terminal gives up and leaves its QR bill open. */
  | 'leave-qr'
  /** The money moves, and the terminal does not know it. */
  | 'bank-silent';

export interface Entry {
  kind: 'payment' | 'refund';
  amount: number;
  /** The bank's number, under which a till records it. */
  number: string;
  /** The number that the till gave or was given at the start. */
  tag: string;
  /** Of a refund: the number of its payment. */
  of?: string;
  way: 'card' | 'qr';
  at: number;
}

export interface Deal extends Entry {
  state: 'waiting' | Act | 'lost';
  bill?: 'NEW' | 'PAID' | 'EXPIRED';
  ended: Promise<void>;
}

export type Desk = ReturnType<typeof createDesk>;

const CUSTOMER_WAIT_MS = 180_000;

export function createDesk(digit: number) {
  const ledger: Entry[] = [];
  const deals: Deal[] = [];
  let running: { deal: Deal; end(): void } | undefined;
  let customer: ((deal: Deal) => void) | undefined;
  let file: string | undefined;
  let serial = Date.now() % 1e10;
  let dealsBeforeStart = 0;
  const watchers: (() => void)[] = [];

  function book(deal: Deal, way: Entry['way']): void {
    deal.way = way;
    const { kind, amount, number, tag, of } = deal;
    ledger.push({ kind, amount, number, tag, of, way, at: Date.now() });
    if (file) writeFileSync(file, JSON.stringify(ledger));
    for (const watch of watchers) watch();
  }

  function finish(state: Deal['state']): void {
    if (!running) return;
    running.deal.state = state;
    running.end();
    running = undefined;
  }

  /** Without a deal it is the one on the screen. A QR bill can be paid when that has long shown another. */
  function act(what: Act, deal = running?.deal ?? deals.findLast(({ bill }) => bill === 'NEW')): void {
    if (!deal) return;
    const isRunning = deal === running?.deal;
    if (deal.bill === 'NEW' && (what === 'qr' || what === 'walk-away')) {
      deal.bill = what === 'qr' ? 'PAID' : 'EXPIRED';
      if (what === 'qr' && !isRunning) book(deal, 'qr');
    }
    if (!isRunning) return;
    if (what === 'scan' || what === 'leave-qr') deal.bill = 'NEW';
    if (what === 'pin' || what === 'scan') {
      deal.state = what;
      return;
    }
    if (['card', 'bank-silent', 'decline'].includes(what)) deal.bill = undefined;
    finish(what);
    if (what === 'card' || what === 'bank-silent') book(deal, 'card');
    if (what === 'qr') book(deal, 'qr');
  }

  return {
    /** All money that has moved. It outlives a restart. */
    ledger,
    deals,
    running: () => running?.deal,
    act,

    /** Null while another one runs. */
    begin(kind: Entry['kind'], amount: number, { tag, of }: { tag?: string; of?: string } = {}): Deal | null {
      if (running) return null;
      const number = `${digit}${String(++serial).padStart(11, '0')}`;
      const { promise: ended, resolve } = Promise.withResolvers<void>();
      const deal: Deal = {
        kind,
        amount,
        number,
        tag: tag ?? `1${number}`,
        of,
        way: 'card',
        at: Date.now(),
        state: 'waiting',
        ended,
      };
      const patience = setTimeout(() => act('walk-away', deal), CUSTOMER_WAIT_MS).unref();
      ended.then(() => clearTimeout(patience));
      running = { deal, end: resolve };
      deals.push(deal);
      customer?.(deal);
      return deal;
    },

    /** A payment is found by its number and its way only. Its refunds add up to it at most. */
    mayRefund(number: string, amount: number, way: Entry['way']): boolean {
      const isPayment = (entry: Entry) =>
        entry.kind === 'payment' && entry.number === number && entry.way === way;
      const paid = ledger.find(isPayment)?.amount ?? 0;
      return (
        ledger.filter(({ of }) => of === number).reduce((sum, entry) => sum + entry.amount, amount) <= paid
      );
    },

    /** What every customer from now on does at once; with nothing, the terminal waits for `act`. */
    customer(does?: Act | ((deal: Deal) => void)) {
      customer = typeof does === 'string' ? (deal) => act(does, deal) : does;
    },
    onMoneyMoved: (watch: () => void) => void watchers.push(watch),
    /** The power goes, and with it what is under way. */
    lose() {
      finish('lost');
      dealsBeforeStart = deals.length;
    },
    sinceStart: () => deals.slice(dealsBeforeStart),

    /** So that yesterday's payments can be given back. */
    keepLedgerIn(path: string) {
      file = path;
      if (existsSync(path)) ledger.unshift(...JSON.parse(readFileSync(path, 'utf8')));
    },
  };
}
