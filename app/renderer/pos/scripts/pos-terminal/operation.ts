import type { TerminalRecord, TerminalResult } from '../../../../records/terminal.ts';
import type { ParkedEntry } from '../pos-pending/shelf/parked-store.ts';

export type OperationKind = 'payment' | 'refund';

/** What is needed to learn later how a payment or refund has ended. */
export interface TerminalAttempt {
  terminalId: number;
  isHalyk: boolean;
  operation: OperationKind;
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
  manualRecord?: { isUsed: boolean };
  /** Its money is with a sale or refund, or the cashier has been told that it is not. */
  isAccounted?: boolean;
}

/** From the first window to the cashier's last choice. */
export interface Operation extends TerminalAttempt {
  terminal: TerminalRecord;
  /** At "echo" nothing that moves money has been sent; at "request" its answer is waited for. */
  stage: 'echo' | 'request' | 'after';
  cancelRequested: boolean;
  /** What the wait window's button does just now. */
  onCancel(): void;
  /** The money may have moved without the till knowing. */
  unknownOutcome: boolean;
  /** An unrecorded success that the cashier would not take for this one. */
  declinedUnclaimed?: UnclaimedOperation;
  finished?: TerminalResult;
}

/** Went through on the terminal, and is not recorded at the till. */
export interface UnclaimedOperation
  extends Pick<TerminalAttempt, 'terminalId' | 'operation' | 'amount' | 'refundRrn' | 'receiptSeq'> {
  result: TerminalResult;
  /** How the terminal describes it. */
  text: string;
  at: number;
}

/** One operation at a time, of either bank: a second one would take the first one's windows and answers. */
export const terminalContext = {
  operation: null as Operation | null,
  latestSeq: 0,
  cartSeq: 0,
  receiptSeq: 0,
};

type ReceiptSeqs = Pick<TerminalAttempt, 'cartSeq' | 'receiptSeq'>;

/** By number, token and chain: another till may have parked it anew. A reload forgets them. */
export const parkedReceiptSeqs = new Map<string, ReceiptSeqs>();

export const isReceiptParked = ({ receiptSeq }: ReceiptSeqs) =>
  [...parkedReceiptSeqs.values()].some((one) => one.receiptSeq === receiptSeq);

/** From now on it is the receipt that it was: its customer may have paid, and nobody else is asked about that. */
export function terminalReceiptBack(entry: ParkedEntry): void {
  const { receipt_number, origin_offline_number, client_token } = entry;
  const receiptKeys = [receipt_number, origin_offline_number, client_token, globalThis._restoredChainId];
  const receipt = receiptKeys.map((name) => parkedReceiptSeqs.get(name ?? '')).find(Boolean);
  for (const [name, one] of parkedReceiptSeqs)
    if (one.receiptSeq === receipt?.receiptSeq) parkedReceiptSeqs.delete(name);
  Object.assign(terminalContext, receipt);
}

export function newOperation(terminal: TerminalRecord, operation: OperationKind, amount: number): Operation {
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
    cartSeq: terminalContext.cartSeq,
    receiptSeq: terminalContext.receiptSeq,
    isPart: globalThis.paymentMethod === 'mixed',
    isRestored: Boolean(globalThis._restoredPendingNumber),
    stage: 'echo',
    cancelRequested: false,
    onCancel: () => {},
    unknownOutcome: false,
  };
}

export const isRefund = ({ operation }: { operation: OperationKind }) => operation === 'refund';

/** The same money for the same goods. The amount alone is not enough: the next customer may pay the same. */
export function isSameSumAndGoods(one: TerminalAttempt, other: TerminalAttempt): boolean {
  const isSameGoods = isRefund(one) ? one.refundRrn === other.refundRrn : one.cartSeq === other.cartSeq;
  return (
    one.terminalId === other.terminalId &&
    one.operation === other.operation &&
    one.amount === other.amount &&
    isSameGoods
  );
}

/** Longer than either bank's terminal works on one request. */
export const MAX_OPERATION_MS = 300_000;

/** It may still be running. The computer's clock may have been set back since. */
export const mayStillRun = ({ startedAt }: TerminalAttempt) =>
  Math.abs(Date.now() - startedAt) < MAX_OPERATION_MS;

/** So soon after a reload it is his receipt that is rung up anew, perhaps with other goods. */
const SAME_CUSTOMER_MS = 300_000;

/** Enough for a warning, never for taking one's money as the other's. */
export function mayBeSameCustomer(earlier: TerminalAttempt, op: TerminalAttempt): boolean {
  if (earlier.operation !== op.operation) return false;
  if (isRefund(op)) return earlier.refundRrn === op.refundRrn;
  // A held receipt that this page has not parked comes back as a new one, and may grow before it is paid.
  if (earlier.receiptSeq === op.receiptSeq || (op.isRestored && !isReceiptParked(earlier))) return true;
  if (earlier.receiptSeq !== undefined) return false;
  return earlier.amount === op.amount || op.startedAt - earlier.startedAt < SAME_CUSTOMER_MS;
}
