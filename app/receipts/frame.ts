/** The first and last lines that the papers for customers have in common. */
import { MAKER_SITE } from './addresses.ts';
import { centredLine, linesIf, type PaperLine, row, separator, textLine } from './blocks.ts';
import { type Amount, formatMoney, toNumber } from './format.ts';
import { getOfdHost, type OperatorName } from './operators.ts';
import type { Signs } from './signs.ts';

export interface Shop {
  shop_name?: string;
  shop_bin?: string;
  shop_address?: string;
  footer_text?: string;
  /** VAT in percent, which the prices include. With 0, the paper has no VAT line. */
  vat_rate?: number;
}

/** Date, register, shift and cashier, as texts that are ready to print. */
export interface PaperContext {
  date: string;
  register: string;
  shift: string;
  cashier: string;
}

/** The fields of a record from which the texts of `PaperContext` are made. Each of them may be missing. */
export interface RecordOrigin {
  created_at?: string | null;
  register_name?: string | null;
  shift_number?: string | number | null;
  cashier_name?: string | null;
}

export function shopHeader({ shop_name, shop_bin }: Shop): PaperLine[] {
  return [
    ...linesIf(shop_name, centredLine(`${shop_name}`, { bold: true, as: 'shop' })),
    ...linesIf(shop_bin, centredLine(`ЖСН/ИИН ${shop_bin}`)),
  ];
}

export function headerLines(
  shop: Shop,
  context: PaperContext,
  ...linesBeforeCashier: PaperLine[]
): PaperLine[] {
  return [
    ...shopHeader(shop),
    separator(),
    centredLine(context.register ? `${context.register} ${context.date}` : context.date),
    ...linesIf(context.shift, centredLine(`Ауысым/Смена ${context.shift}`)),
    ...linesBeforeCashier,
    centredLine(`Кассир ${context.cashier}`),
  ];
}

export const totalRow = (total: Amount): PaperLine =>
  row('БАРЛЫҒЫ/ИТОГО:', formatMoney(total), { bold: true, as: 'total' });

export function rowIfPositive(label: string, amount: Amount, sign = '', as?: PaperLine['as']): PaperLine[] {
  return linesIf(toNumber(amount) > 0, row(label, sign + formatMoney(amount), as && { as }));
}

export const discountRow = (amount: Amount, { minus }: Signs): PaperLine[] =>
  rowIfPositive('СКИДКА/ЖЕҢІЛДІК:', amount, minus, 'discount');

export const fiscalField = (caption: string, value: unknown): PaperLine[] =>
  linesIf(value, textLine(`${caption}${value}`, { as: 'fiscal' }));

/** Tells the customer how to check a fiscal receipt. */
export function verificationLines(
  operator: OperatorName,
  url: string | null | undefined,
  qr: string | null | undefined,
): PaperLine[] {
  const site = getOfdHost(url);
  const code = qr || url;
  return [
    separator(),
    ...fiscalField('ФДО: ', operator.kz),
    ...fiscalField('ОФД: ', operator.ru),
    centredLine('Чекті тексеру үшін сайтқа кіріңіз', { as: 'fiscal' }),
    centredLine('Для проверки чека зайдите на сайт:', { as: 'fiscal' }),
    ...linesIf(site, centredLine(site, { as: 'site' })),
    separator(),
    centredLine('ФИСКАЛДЫ ЧЕК/ФИСКАЛЬНЫЙ ЧЕК', { bold: true, as: 'fiscal-title' }),
    ...linesIf(code, { t: 'qr', v: `${code}` }),
  ];
}

export function footer({ footer_text }: Shop): PaperLine[] {
  // Each line of the text is printed as a line of its own. As one long text, it would be broken where the
  // paper ends, for example in the middle of a phone number.
  const lines = `${footer_text || ''}`.split('\n').filter((line) => line.trim());
  return [
    ...lines.map((line) => centredLine(line.trim(), { as: 'footer' })),
    centredLine(MAKER_SITE.toUpperCase(), { as: 'maker' }),
  ];
}
