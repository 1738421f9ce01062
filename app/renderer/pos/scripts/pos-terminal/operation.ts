import type { TerminalRecord, TerminalResult } from '../../../../records/terminal.ts';
import type { ParkedEntry } from '../pos-pending/shelf/parked-store.ts';

export type OperationKind = 'payment' | 'refund';

/** A payment or refund on a terminal, with everything that the till needs to find out its result later. */
export interface TerminalAttempt {
  terminalId: number;
  isHalyk: boolean;
  operation: OperationKind;
  /** In whole tenge. */
  amount: number;
  /** Kaspi's `processId`, or the `uniqueId` of a Halyk payment. Empty while there is none. */
  number: string;
  /** Only for a refund: the number and the method of the payment whose money goes back. */
  refundRrn: string;
  fallbackMethod: string;
  /** Halyk only: the fingerprint of the terminal's last operation before this one. */
  baseline: string | null;
  /** Halyk only: the number of a QR bill. The customer can still pay it after the terminal has answered. */
  bill?: string;
  startedAt: number;
  /**
   * `cartSeq` stands for the goods that are paid for, `receiptSeq` for the customer's receipt, whose goods
   * may change. Both are unknown after a reload.
   */
  cartSeq?: number;
  receiptSeq?: number;
  /** The card pays only a part of the receipt: a mixed payment. */
  isPart?: boolean;
  /** The receipt was parked and restored. The customer may have paid on the terminal before that. */
  isRestored?: boolean;
  /** The cashier has answered a window that names the sum and says that the result is unknown. */
  isTold?: boolean;
  /** The cashier knew that the result is unknown, and has asked for a new operation all the same. */
  hasConsent?: boolean;
  /**
   * The cashier has started another customer's operation before this result was known. Before a new operation
   * for the customer of this attempt, the till still asks the cashier whether this attempt has succeeded.
   */
  isOvertaken?: boolean;
  /** The till still looks for the result, but an unknown result no longer stops other operations. */
  isQuiet?: boolean;
  /**
   * Set when the cashier has recorded this operation by hand. Several attempts can share one such record. It
   * covers only one charge: the first of these attempts that turns out to have succeeded.
   */
  manualRecord?: { isUsed: boolean };
  /** The money belongs to a sale or refund, or the cashier was told that it does not. */
  isAccounted?: boolean;
}

/** A running attempt, from its first window to the cashier's last choice. */
export interface Operation extends TerminalAttempt {
  terminal: TerminalRecord;
  /** "echo": no money request was sent yet. "request": the till waits for its answer. "after": no longer. */
  stage: 'echo' | 'request' | 'after';
  cancelRequested: boolean;
  /** What the cancel button of the wait window does at this moment. */
  onCancel(): void;
  /** The money may have moved, but the till does not know. */
  unknownOutcome: boolean;
  /** An earlier unrecorded success that the cashier did not want to use for this operation. */
  declinedUnclaimed?: UnclaimedOperation;
  finished?: TerminalResult;
}

/** A payment or refund that has succeeded on the terminal, but is not recorded on the till. */
export interface UnclaimedOperation
  extends Pick<TerminalAttempt, 'terminalId' | 'operation' | 'amount' | 'refundRrn' | 'receiptSeq'> {
  result: TerminalResult;
  /** A description from the terminal's data, for messages to the cashier. May be empty. */
  text: string;
  at: number;
}

/**
 * Only one operation runs at a time, for both banks together. A second one would take over the windows and
 * answers of the first one.
 */
export const terminalContext = {
  operation: null as Operation | null,
  latestSeq: 0,
  cartSeq: 0,
  receiptSeq: 0,
};

type ReceiptSeqs = Pick<TerminalAttempt, 'cartSeq' | 'receiptSeq'>;

/**
 * The parked receipts of this page. Each is stored under its number, its token and its chain id, because
 * another till may have parked it again under a new number. A reload forgets them.
 */
export const parkedReceiptSeqs = new Map<string, ReceiptSeqs>();

export const isReceiptParked = ({ receiptSeq }: ReceiptSeqs) =>
  [...parkedReceiptSeqs.values()].some((one) => one.receiptSeq === receiptSeq);

/**
 * Gives a restored receipt its old `cartSeq` and `receiptSeq`. So the till knows that this customer may
 * already have paid, and does not ask about it when other customers pay.
 */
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

/**
 * Whether both attempts are for the same sum and the same goods. The sum alone is not enough, because the
 * next customer may pay the same sum.
 */
export function isSameSumAndGoods(one: TerminalAttempt, other: TerminalAttempt): boolean {
  const isSameGoods = isRefund(one) ? one.refundRrn === other.refundRrn : one.cartSeq === other.cartSeq;
  return (
    one.terminalId === other.terminalId &&
    one.operation === other.operation &&
    one.amount === other.amount &&
    isSameGoods
  );
}

/** Longer than a terminal of either bank works on one request. */
export const MAX_OPERATION_MS = 300_000;

/**
 * Whether the terminal may still be working on the attempt. `Math.abs`, because the computer's clock may have
 * been set back since the start.
 */
export const mayStillRun = ({ startedAt }: TerminalAttempt) =>
  Math.abs(Date.now() - startedAt) < MAX_OPERATION_MS;

/**
 * After a reload the cashier scans the customer's goods again, perhaps with changes. So a payment within this
 * time may be from the same customer, even if its sum is different.
 */
const SAME_CUSTOMER_MS = 300_000;

/**
 * Whether both attempts may be from the same customer. This guess is enough for a warning, but never for
 * using the money of one attempt for the other.
 */
export function mayBeSameCustomer(earlier: TerminalAttempt, op: TerminalAttempt): boolean {
  if (earlier.operation !== op.operation) return false;
  if (isRefund(op)) return earlier.refundRrn === op.refundRrn;
  // A restored receipt that this page has not parked counts as a new one, and may have got more goods. So it
  // may belong to any earlier attempt.
  if (earlier.receiptSeq === op.receiptSeq || (op.isRestored && !isReceiptParked(earlier))) return true;
  if (earlier.receiptSeq !== undefined) return false;
  return earlier.amount === op.amount || op.startedAt - earlier.startedAt < SAME_CUSTOMER_MS;
}
