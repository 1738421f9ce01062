import { roundToHundredths } from '../../lib/money.ts';

/** The result of a payment in two parts: cash or a second bank account on the left, the card on the right. */
export interface MixedSplit {
  total: number;
  /** The amounts in the two fields. */
  cashIn: number;
  cardIn: number;
  leftIsBank: boolean;
  state: 'short' | 'over' | 'change' | 'ok';
  /**
   * "card": the card part is above the total. "cardfull": the card already pays everything. "bank": the left
   * part goes to a bank account, and a bank gives no change. "absurd": nobody hands over so much cash.
   */
  overReason?: 'card' | 'cardfull' | 'bank' | 'absurd';
  /** The two parts that pay for the receipt. With change, `received` is more than `cashAmount`. */
  cashAmount: number;
  cardAmount: number;
  received: number;
  change: number;
  remaining: number;
  over: number;
}

/** Amounts that differ by no more than this are equal. */
const TOLERANCE = 0.01;
/** More change than this means that a barcode was scanned into the field. */
const MAX_CHANGE = 10_000_000;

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
  const difference = roundToHundredths(cashIn + cardIn - total);
  const overpaidSplit = (overReason: MixedSplit['overReason'], excess = difference): MixedSplit => ({
    ...split,
    state: 'over',
    overReason,
    over: excess,
  });
  if (difference < -TOLERANCE) return { ...split, state: 'short', remaining: -difference };
  if (difference <= TOLERANCE) return split;
  const cashShare = roundToHundredths(total - cardIn);
  if (cashShare < -TOLERANCE) return overpaidSplit('card', -cashShare);
  if (cashShare <= TOLERANCE) return overpaidSplit('cardfull');
  if (leftIsBank) return overpaidSplit('bank');
  if (difference > MAX_CHANGE) return overpaidSplit('absurd');
  return { ...split, state: 'change', cashAmount: cashShare, change: roundToHundredths(cashIn - cashShare) };
}
