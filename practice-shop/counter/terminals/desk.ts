/** What happens to the money in a practice terminal of either bank. What happens to its answers is `terminal-port.ts`. */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';

/** What the customer does. After "pin" and "scan" the terminal goes on waiting for him. */
export type CustomerAct =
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

export interface LedgerEntry {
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

export interface Deal extends LedgerEntry {
  state: 'waiting' | CustomerAct | 'lost';
  bill?: 'NEW' | 'PAID' | 'EXPIRED';
  ended: Promise<void>;
}

export type TerminalOperations = ReturnType<typeof createTerminalOperations>;

const CUSTOMER_WAIT_MS = 180_000;

export function createTerminalOperations(numberPrefix: number) {
  const ledger: LedgerEntry[] = [];
  const deals: Deal[] = [];
  let runningOperation: { deal: Deal; end(): void } | undefined;
  let customerReaction: ((deal: Deal) => void) | undefined;
  let ledgerFile: string | undefined;
  let lastNumber = Date.now() % 1e10;
  let dealsBeforeStart = 0;
  const moneyWatchers: (() => void)[] = [];

  function recordMoney(deal: Deal, way: LedgerEntry['way']): void {
    deal.way = way;
    const { kind, amount, number, tag, of } = deal;
    ledger.push({ kind, amount, number, tag, of, way, at: Date.now() });
    if (ledgerFile) writeFileSync(ledgerFile, JSON.stringify(ledger));
    for (const watch of moneyWatchers) watch();
  }

  function endOperation(state: Deal['state']): void {
    if (!runningOperation) return;
    runningOperation.deal.state = state;
    runningOperation.end();
    runningOperation = undefined;
  }

  /** Without a deal it is the one on the screen. A QR bill can be paid when that has long shown another. */
  function act(
    customerAct: CustomerAct,
    deal = runningOperation?.deal ?? deals.findLast(({ bill }) => bill === 'NEW'),
  ): void {
    if (!deal) return;
    const isRunning = deal === runningOperation?.deal;
    if (deal.bill === 'NEW' && (customerAct === 'qr' || customerAct === 'walk-away')) {
      deal.bill = customerAct === 'qr' ? 'PAID' : 'EXPIRED';
      if (customerAct === 'qr' && !isRunning) recordMoney(deal, 'qr');
    }
    if (!isRunning) return;
    if (customerAct === 'scan' || customerAct === 'leave-qr') deal.bill = 'NEW';
    if (customerAct === 'pin' || customerAct === 'scan') {
      deal.state = customerAct;
      return;
    }
    if (['card', 'bank-silent', 'decline'].includes(customerAct)) deal.bill = undefined;
    endOperation(customerAct);
    if (customerAct === 'card' || customerAct === 'bank-silent') recordMoney(deal, 'card');
    if (customerAct === 'qr') recordMoney(deal, 'qr');
  }

  return {
    /** All money that has moved. It outlives a restart. */
    ledger,
    deals,
    running: () => runningOperation?.deal,
    act,

    /** Null while another one runs. */
    begin(
      kind: LedgerEntry['kind'],
      amount: number,
      { tag, of }: { tag?: string; of?: string } = {},
    ): Deal | null {
      if (runningOperation) return null;
      const number = `${numberPrefix}${String(++lastNumber).padStart(11, '0')}`;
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
      const waitTimer = setTimeout(() => act('walk-away', deal), CUSTOMER_WAIT_MS).unref();
      ended.then(() => clearTimeout(waitTimer));
      runningOperation = { deal, end: resolve };
      deals.push(deal);
      customerReaction?.(deal);
      return deal;
    },

    /** A payment is found by its number and its way only. Its refunds add up to it at most. */
    mayRefund(number: string, amount: number, way: LedgerEntry['way']): boolean {
      const isPayment = (entry: LedgerEntry) =>
        entry.kind === 'payment' && entry.number === number && entry.way === way;
      const paid = ledger.find(isPayment)?.amount ?? 0;
      return (
        ledger.filter(({ of }) => of === number).reduce((sum, entry) => sum + entry.amount, amount) <= paid
      );
    },

    /** What every customer from now on does at once; with nothing, the terminal waits for `act`. */
    customer(reaction?: CustomerAct | ((deal: Deal) => void)) {
      customerReaction = typeof reaction === 'string' ? (deal) => act(reaction, deal) : reaction;
    },
    onMoneyMoved: (watch: () => void) => void moneyWatchers.push(watch),
    /** The power goes, and with it what is under way. */
    lose() {
      endOperation('lost');
      dealsBeforeStart = deals.length;
    },
    sinceStart: () => deals.slice(dealsBeforeStart),

    /** So that yesterday's payments can be given back. */
    keepLedgerIn(path: string) {
      ledgerFile = path;
      if (existsSync(path)) ledger.unshift(...JSON.parse(readFileSync(path, 'utf8')));
    },
  };
}
