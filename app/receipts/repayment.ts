/** The paper for a debt that was paid. It is never fiscal, and the same in both forms. */
import { centred, double, type Line, row, rule, text, when } from './blocks.ts';
import { footer, head, type Shop, type Till, totalRow } from './frame.ts';
import { type Amount, formatMoney, toNumber } from './words.ts';

export interface PaperRepayment {
  customer_name?: string | null;
  amount?: Amount;
  received?: Amount;
  change?: Amount;
  payment_method?: string | null;
  created_at?: string | null;
  cashier_name?: string | null;
  /** Taken back since: the customer owes the money again. */
  is_cancelled?: boolean;
  /** The receipts that the money covers. */
  payments_detail?: { receipt_number?: string | number | null; amount?: Amount }[] | null;
}

export function repaymentLines(repayment: PaperRepayment, shop: Shop, till: Till): Line[] {
  const amount = toNumber(repayment.amount);
  const change = toNumber(repayment.change);
  const covered = (repayment.payments_detail ?? []).flatMap((part) =>
    when(part.receipt_number, row(`Чек №${part.receipt_number}:`, formatMoney(part.amount))),
  );
  const isCash = (repayment.payment_method || 'cash') === 'cash';
  return [
    ...head(shop, till),
    text('БОРЫШ ӨТЕУ / ПОГАШЕНИЕ ДОЛГА', { bold: true, as: 'title' }),
    ...when(
      repayment.is_cancelled,
      ...['ЖОЙЫЛДЫ', 'ОТМЕНЕНО'].map((word) => centred(word, { ...double, as: 'sum' })),
    ),
    text(`Клиент: ${repayment.customer_name || 'Клиент'}`, { as: 'customer' }),
    rule(),
    ...when(covered.length, ...covered, rule()),
    row(isCash ? 'Қолма-қол/Наличные:' : 'Карта/Карта:', formatMoney(amount)),
    totalRow(amount),
    ...when(
      change > 0,
      rule(),
      row('Алынды/Получено:', formatMoney(repayment.received || amount + change)),
      row('Қайтарым/Сдача:', formatMoney(change)),
    ),
    ...footer(shop),
  ];
}
