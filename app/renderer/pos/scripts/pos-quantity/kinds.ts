import { isWeightUnit } from '../../lib/format.ts';

/** How the window asks for a quantity, by the unit of the line. */
export interface Kind {
  title: string;
  decimals: boolean;
  quick: number[];
  /** The quick amount that most sales need. */
  usual: number;
  smallest: number;
}

export function kindOf(unit: string | undefined, litresAtOnce: number): Kind {
  const name = (unit ?? '').toLowerCase();
  if (name === 'л' || name === 'л.') {
    const quick = [0.2, 0.25, 0.33, 0.5, 1, 1.5, 2, 3];
    const usual = quick.includes(litresAtOnce) ? litresAtOnce : 1.5;
    return { title: 'Введите объём', decimals: true, quick, usual, smallest: 0.001 };
  }
  if (isWeightUnit(unit)) {
    return { title: 'Введите вес', decimals: true, quick: [0.1, 0.25, 0.5, 1], usual: 1, smallest: 0.001 };
  }
  return { title: 'Введите количество', decimals: false, quick: [1, 2, 5, 10], usual: 1, smallest: 1 };
}
