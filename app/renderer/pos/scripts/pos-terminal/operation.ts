import type { TerminalRecord, TerminalResult } from '../../../../records/terminal.ts';
import type { Entry } from '../pos-pending/shelf/shelf.ts';

export type Kind = 'payment' | 'refund';

/** What is needed to learn later how a payment or refund has ended. */
export interface Attempt {
  terminalId: number;
  isHalyk: boolean;
  operation: Kind;
  /** Whole tenge. */
  amount: number;
  /** Kaspi's `processId`, or the `uniqueId` of a Halyk payment; empty while there is none. */
  number: string;
  /** Of a refund: the number and the method of the payment that it gives back. */
  refundRrn: string;
  fallbackMethod: string;
  /** Halyk: the fingerprint of the terminal's last operation before this one. */
  baseline: string | null;
  /** Halyk: a QR bill, which can be paid after the terminal has answered. */
  bill?: string;
  startedAt: number;
  /** The goods that it pays for, and the customer's receipt, whose goods may change. Both are unknown after a reload. */
  cartSeq?: number;
  receiptSeq?: number;
  /** The rest of the receipt is paid otherwise. */
  isPart?: boolean;
  /** Its receipt was held, and may have been to the terminal before that. */
  isRestored?: boolean;
  /** The cashier has answered a window that names its sum and says that its end is unknown. */
  isTold?: boolean;
  /** She has then asked for a new operation all the same. */
  hasConsent?: boolean;
  /** She has let somebody else's operation go ahead of it. Its own customer is still stopped. */
  isOvertaken?: boolean;
  /** Still asked about, but in nobody's way. */
  isQuiet?: boolean;
  /** One record by hand stands for one charge, whichever of the attempts that share it turns out to be that. */
  cover?: { isUsed: boolean };
  /** Its money is with a sale or refund, or the cashier has been told that it is not. */
  isAccounted?: boolean;
}

/** From the first window to the cashier's last choice. */
export interface Operation extends Attempt {
  terminal: TerminalRecord;
  /** At "echo" nothing that moves money has been sent; at "request" its answer is waited for. */
  stage: 'echo' | 'request' | 'after';
  cancelRequested: boolean;
  /** What the wait window's button does just now. */
  onCancel(): void;
  /** The money may have moved without the till knowing. */
  unknownOutcome: boolean;
  /** An unrecorded success that the cashier would not take for this one. */
  declinedUnclaimed?: Unclaimed;
  finished?: TerminalResult;
}

/** Went through on the terminal, and is not recorded at the till. */
export interface Unclaimed
  extends Pick<Attempt, 'terminalId' | 'operation' | 'amount' | 'refundRrn' | 'receiptSeq'> {
  result: TerminalResult;
  /** How the terminal describes it. */
  text: string;
  at: number;
}

/** One operation at a time, of either bank: a second one would take the first one's windows and answers. */
export const now = { operation: null as Operation | null, latestSeq: 0, cartSeq: 0, receiptSeq: 0 };

type Receipt = Pick<Attempt, 'cartSeq' | 'receiptSeq'>;

/** By number, token and chain: another till may have parked it anew. A reload forgets them. */
export const parked = new Map<string, Receipt>();

export const isParked = ({ receiptSeq }: Receipt) =>
  [...parked.values()].some((one) => one.receiptSeq === receiptSeq);

/** From now on it is the receipt that it was: its customer may have paid, and nobody else is asked about that. */
export function terminalReceiptBack(entry: Entry): void {
  const { receipt_number, origin_offline_number, client_token } = entry;
  const names = [receipt_number, origin_offline_number, client_token, globalThis._restoredChainId];
  const receipt = names.map((name) => parked.get(name ?? '')).find(Boolean);
  for (const [name, one] of parked) if (one.receiptSeq === receipt?.receiptSeq) parked.delete(name);
  Object.assign(now, receipt);
}

export function newOperation(terminal: TerminalRecord, operation: Kind, amount: number): Operation {
  return {
    terminal,
    terminalId: terminal.id,
    isHalyk: terminal.terminal_type === 'halyk',
    operation,
    amount,
    number: '',
    refundRrn: '',
    fallbackMethod: '',
    baseline: null,
    startedAt: Date.now(),
    cartSeq: now.cartSeq,
    receiptSeq: now.receiptSeq,
    isPart: globalThis.paymentMethod === 'mixed',
    isRestored: Boolean(globalThis._restoredPendingNumber),
    stage: 'echo',
    cancelRequested: false,
    onCancel: () => {},
    unknownOutcome: false,
  };
}

export const isRefund = ({ operation }: { operation: Kind }) => operation === 'refund';

/** The same money for the same goods. The amount alone is not enough: the next customer may pay the same. */
export function isSameDeal(one: Attempt, other: Attempt): boolean {
  const isSameGoods = isRefund(one) ? one.refundRrn === other.refundRrn : one.cartSeq === other.cartSeq;
  return (
    one.terminalId === other.terminalId &&
    one.operation === other.operation &&
    one.amount === other.amount &&
    isSameGoods
  );
}

/** Longer than either bank's terminal works on one request. */
export const RUNNING_MS = 300_000;

/** It may still be running. The computer's clock may have been set back since. */
export const isYoung = ({ startedAt }: Attempt) => Math.abs(Date.now() - startedAt) < RUNNING_MS;

/** So soon after a reload it is his receipt that is rung up anew, perhaps with other goods. */
const STAYS_MS = 300_000;

/** Enough for a warning, never for taking one's money as the other's. */
export function mayBeSameCustomer(earlier: Attempt, op: Attempt): boolean {
  if (earlier.operation !== op.operation) return false;
  if (isRefund(op)) return earlier.refundRrn === op.refundRrn;
  // A held receipt that this page has not parked comes back as a new one, and may grow before it is paid.
  if (earlier.receiptSeq === op.receiptSeq || (op.isRestored && !isParked(earlier))) return true;
  if (earlier.receiptSeq !== undefined) return false;
  return earlier.amount === op.amount || op.startedAt - earlier.startedAt < STAYS_MS;
}
