import { isWeightUnit } from '../../lib/format.ts';

/** What the quantity window shows for a unit, such as pieces, kilograms or litres. */
export interface QuantityKind {
  title: string;
  hasDecimals: boolean;
  quickAmounts: number[];
  /** This quick amount is highlighted, because most sales need it. */
  usualAmount: number;
  smallestAmount: number;
}

export function quantityKindOf(unit: string | undefined, litresAtOnce: number): QuantityKind {
  const name = (unit ?? '').toLowerCase();
  if (name === 'л' || name === 'л.') {
    const quick = [0.2, 0.25, 0.33, 0.5, 1, 1.5, 2, 3];
    const usual = quick.includes(litresAtOnce) ? litresAtOnce : 1.5;
    return {
      title: 'Введите объём',
      hasDecimals: true,
      quickAmounts: quick,
      usualAmount: usual,
      smallestAmount: 0.001,
    };
  }
  if (isWeightUnit(unit)) {
    return {
      title: 'Введите вес',
      hasDecimals: true,
      quickAmounts: [0.1, 0.25, 0.5, 1],
      usualAmount: 1,
      smallestAmount: 0.001,
    };
  }
  return {
    title: 'Введите количество',
    hasDecimals: false,
    quickAmounts: [1, 2, 5, 10],
    usualAmount: 1,
    smallestAmount: 1,
  };
}
