/**
 * Tells who registered a fiscal receipt and where the customer can check it. Both are read from the address
 * at which the receipt can be checked.
 */
import { WEBKASSA_REGISTER_SITE } from './addresses.ts';

export interface OperatorName {
  kz: string;
  ru: string;
}

export interface FiscalOperator extends OperatorName {
  /** An address belongs to this operator if it contains all words of one of these lists. */
  markers: string[][];
}

/** If several operators match, the first one counts. */
export const fiscalOperators: FiscalOperator[] = [
  {
    markers: [['webkassa'], ['wofd'], [WEBKASSA_REGISTER_SITE]],
    kz: 'ЖШС "Smartcontract" (WOFD)',
    ru: 'ТОО "Smartcontract" (WOFD)',
  },
  { markers: [['oofd']], kz: 'АҚ "Қазақтелеком"', ru: 'АО "Казахтелеком"' },
  { markers: [['rekassa']], kz: 'ЖШС "ReKassa"', ru: 'ТОО "ReKassa"' },
  { markers: [['first-ofd'], ['firstofd']], kz: 'ЖШС "Бірінші ОФД"', ru: 'ТОО "Первый ОФД"' },
  { markers: [['ttc', 'ofd']], kz: 'АҚ "Транстелеком"', ru: 'АО "Транстелеком"' },
  { markers: [['jusan']], kz: 'АҚ "Jusan Bank"', ru: 'АО "Jusan Bank"' },
];

export function getOfdName(url: string | null | undefined, known = fiscalOperators): OperatorName {
  if (!url) return { kz: '', ru: '' };
  const address = url.toLowerCase();
  const found = known.find(({ markers }) =>
    markers.some((words) => words.every((word) => address.includes(word))),
  );
  return found ? { kz: found.kz, ru: found.ru } : { kz: 'ФД операторы', ru: 'Оператор ФД' };
}

/** The address without its query, for customers who type it into a browser. */
export function getOfdHost(url: string | null | undefined): string {
  if (!url) return '';
  try {
    const { host, pathname } = new URL(url);
    return host + pathname;
  } catch {
    return /[^/?]+/.exec(url.replace(/^https?:\/\//, ''))?.[0] ?? url;
  }
}
