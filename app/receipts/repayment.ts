/**
 * The paper for a repayment. It is never fiscal, and has the same lines with
 * and without the printer's driver.
 */
import { centredLine, doubleSize, linesIf, type PaperLine, row, separator, textLine } from './blocks.ts';
import { type Amount, formatMoney, toNumber } from './format.ts';
import { footer, headerLines, type PaperContext, type Shop, totalRow } from './frame.ts';

export interface PaperRepayment {
  customer_name?: string | null;
  amount?: Amount;
  received?: Amount;
  change?: Amount;
  payment_method?: string | null;
  created_at?: string | null;
  cashier_name?: string | null;
  /** The repayment was cancelled later, so the customer owes the money again. */
  is_cancelled?: boolean;
  /** The receipts that this money pays. */
  payments_detail?: { receipt_number?: string | number | null; amount?: Amount }[] | null;
}

export function repaymentLines(repayment: PaperRepayment, shop: Shop, context: PaperContext): PaperLine[] {
  const amount = toNumber(repayment.amount);
  const change = toNumber(repayment.change);
  const coveredReceiptRows = (repayment.payments_detail ?? []).flatMap((part) =>
    linesIf(part.receipt_number, row(`Чек №${part.receipt_number}:`, formatMoney(part.amount))),
  );
  const isCash = (repayment.payment_method || 'cash') === 'cash';
  return [
    ...headerLines(shop, context),
    textLine('БОРЫШ ӨТЕУ / ПОГАШЕНИЕ ДОЛГА', { bold: true, as: 'title' }),
    ...linesIf(
      repayment.is_cancelled,
      ...['ЖОЙЫЛДЫ', 'ОТМЕНЕНО'].map((word) => centredLine(word, { ...doubleSize, as: 'sum' })),
    ),
    textLine(`Клиент: ${repayment.customer_name || 'Клиент'}`, { as: 'customer' }),
    separator(),
    ...linesIf(coveredReceiptRows.length, ...coveredReceiptRows, separator()),
    row(isCash ? 'Қолма-қол/Наличные:' : 'Карта/Карта:', formatMoney(amount)),
    totalRow(amount),
    ...linesIf(
      change > 0,
      separator(),
      row('Алынды/Получено:', formatMoney(repayment.received || amount + change)),
      row('Қайтарым/Сдача:', formatMoney(change)),
    ),
    ...footer(shop),
  ];
}
