import { hundredths } from '../../lib/money.ts';

/** The arithmetic of a payment in two parts: cash or a second bank account on the left, the card on the right. */
export interface MixedSplit {
  total: number;
  /** What stands in the two fields. */
  cashIn: number;
  cardIn: number;
  leftIsBank: boolean;
  state: 'short' | 'over' | 'change' | 'ok';
  /** The card is above the receipt, pays all of it, the left bank gives no change, or nobody pays with so much. */
  overReason?: 'card' | 'cardfull' | 'bank' | 'absurd';
  /** The receipt's own parts; with change, `received` is more than `cashAmount`. */
  cashAmount: number;
  cardAmount: number;
  received: number;
  change: number;
  remaining: number;
  over: number;
}

/** Amounts as close as this are equal. */
const CLOSE = 0.01;
/** Change of tens of millions is a barcode in the wrong field, not a note. */
const MOST_CHANGE = 10_000_000;

export function splitPayment(total: number, cashIn: number, cardIn: number, leftIsBank: boolean): MixedSplit {
  const split: MixedSplit = {
    total,
    cashIn,
    cardIn,
    leftIsBank,
    state: 'ok',
    cashAmount: cashIn,
    cardAmount: cardIn,
    received: cashIn,
    change: 0,
    remaining: 0,
    over: 0,
  };
  const difference = hundredths(cashIn + cardIn - total);
  const over = (overReason: MixedSplit['overReason'], excess = difference): MixedSplit => ({
    ...split,
    state: 'over',
    overReason,
    over: excess,
  });
  if (difference < -CLOSE) return { ...split, state: 'short', remaining: -difference };
  if (difference <= CLOSE) return split;
  const cashShare = hundredths(total - cardIn);
  if (cashShare < -CLOSE) return over('card', -cashShare);
  if (cashShare <= CLOSE) return over('cardfull');
  if (leftIsBank) return over('bank');
  if (difference > MOST_CHANGE) return over('absurd');
  return { ...split, state: 'change', cashAmount: cashShare, change: hundredths(cashIn - cashShare) };
}
