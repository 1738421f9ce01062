/**
 * The operations of a practice terminal of either bank, and the money that they move. Faults of the answers
 * are in `terminal-port.ts`.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';

/** What the customer does at the terminal. "pin" and "scan" are only first steps: the operation continues. */
export type CustomerAct =
  | 'card'
  | 'qr'
  | 'decline'
  | 'cancel'
  | 'walk-away'
  | 'pin'
  | 'scan'
  /** The terminal stops waiting, but its QR bill can still be paid. */
  | 'leave-qr'
  /** The money moves, but the terminal does not know it. */
  | 'bank-silent';

export interface LedgerEntry {
  kind: 'payment' | 'refund';
  amount: number;
  /** The bank's number for this operation. The till stores it. */
  number: string;
  /** The number by which the till recognises the operation. Halyk gets it from the till, Kaspi makes it. */
  tag: string;
  /** Only in a refund: the `number` of the payment. */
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

  /**
   * Without `deal`, the customer reacts to the running operation, or else to the latest open QR bill. A QR
   * bill can still be paid while the terminal already shows another operation.
   */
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
    /** All payments and refunds that have moved money. They stay after a restart. */
    ledger,
    deals,
    running: () => runningOperation?.deal,
    act,

    /** Starts an operation. Returns null while another operation is running. */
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

    /**
     * A payment is found only by its number together with `way`, card or QR. All its refunds together can't
     * be more than the payment.
     */
    mayRefund(number: string, amount: number, way: LedgerEntry['way']): boolean {
      const isPayment = (entry: LedgerEntry) =>
        entry.kind === 'payment' && entry.number === number && entry.way === way;
      const paid = ledger.find(isPayment)?.amount ?? 0;
      return (
        ledger.filter(({ of }) => of === number).reduce((sum, entry) => sum + entry.amount, amount) <= paid
      );
    },

    /**
     * From now on, every customer immediately reacts in this way. Without a reaction, the terminal waits for
     * `act`.
     */
    customer(reaction?: CustomerAct | ((deal: Deal) => void)) {
      customerReaction = typeof reaction === 'string' ? (deal) => act(reaction, deal) : reaction;
    },
    onMoneyMoved: (watch: () => void) => void moneyWatchers.push(watch),
    /** The terminal loses its power, and with it the running operation. */
    lose() {
      endOperation('lost');
      dealsBeforeStart = deals.length;
    },
    sinceStart: () => deals.slice(dealsBeforeStart),

    /** Keeps the ledger in this file, so that payments from before a restart can be refunded. */
    keepLedgerIn(path: string) {
      ledgerFile = path;
      if (existsSync(path)) ledger.unshift(...JSON.parse(readFileSync(path, 'utf8')));
    },
  };
}
