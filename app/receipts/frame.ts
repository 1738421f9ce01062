/** What the customer's papers share above and below their own lines. */
import { MAKER_SITE } from './addresses.ts';
import { centred, type Line, row, rule, text, when } from './blocks.ts';
import { getOfdHost, type OperatorName } from './operators.ts';
import type { Signs } from './signs.ts';
import { type Amount, formatMoney, toNumber } from './words.ts';

export interface Shop {
  shop_name?: string;
  shop_bin?: string;
  shop_address?: string;
  footer_text?: string;
  /** Percent, included in the prices; 0 prints no line. */
  vat_rate?: number;
}

/** When, where and by whom, as finished texts. */
export interface Till {
  date: string;
  register: string;
  shift: string;
  cashier: string;
}

/** What a record may say about that itself. */
export interface Origin {
  created_at?: string | null;
  register_name?: string | null;
  shift_number?: string | number | null;
  cashier_name?: string | null;
}

export function shopHeader({ shop_name, shop_bin }: Shop): Line[] {
  return [
    ...when(shop_name, centred(`${shop_name}`, { bold: true, as: 'shop' })),
    ...when(shop_bin, centred(`ЖСН/ИИН ${shop_bin}`)),
  ];
}

/** `own` stands before the cashier's name. */
export function head(shop: Shop, till: Till, ...own: Line[]): Line[] {
  return [
    ...shopHeader(shop),
    rule(),
    centred(till.register ? `${till.register} ${till.date}` : till.date),
    ...when(till.shift, centred(`Ауысым/Смена ${till.shift}`)),
    ...own,
    centred(`Кассир ${till.cashier}`),
  ];
}

export const totalRow = (total: Amount): Line =>
  row('БАРЛЫҒЫ/ИТОГО:', formatMoney(total), { bold: true, as: 'total' });

/** A row that is there only for an amount above zero. */
export function rowIfAny(label: string, amount: Amount, sign = '', as?: Line['as']): Line[] {
  return when(toNumber(amount) > 0, row(label, sign + formatMoney(amount), as && { as }));
}

export const discountRow = (amount: Amount, { minus }: Signs): Line[] =>
  rowIfAny('СКИДКА/ЖЕҢІЛДІК:', amount, minus, 'discount');

export const fiscalLine = (caption: string, value: unknown): Line[] =>
  when(value, text(`${caption}${value}`, { as: 'fiscal' }));

/** How the customer checks a registered receipt. */
export function checkBlock(
  operator: OperatorName,
  url: string | null | undefined,
  qr: string | null | undefined,
): Line[] {
  const site = getOfdHost(url);
  const code = qr || url;
  return [
    rule(),
    ...fiscalLine('ФДО: ', operator.kz),
    ...fiscalLine('ОФД: ', operator.ru),
    centred('Чекті тексеру үшін сайтқа кіріңіз', { as: 'fiscal' }),
    centred('Для проверки чека зайдите на сайт:', { as: 'fiscal' }),
    ...when(site, centred(site, { as: 'site' })),
    rule(),
    centred('ФИСКАЛДЫ ЧЕК/ФИСКАЛЬНЫЙ ЧЕК', { bold: true, as: 'fiscal-title' }),
    ...when(code, { t: 'qr', v: `${code}` }),
  ];
}

export function footer({ footer_text }: Shop): Line[] {
  // Run together, the lines would break where they fill the tape: in the middle of a phone number.
  const lines = `${footer_text || ''}`.split('\n').filter((line) => line.trim());
  return [
    ...lines.map((line) => centred(line.trim(), { as: 'footer' })),
    centred(MAKER_SITE.toUpperCase(), { as: 'maker' }),
  ];
}
