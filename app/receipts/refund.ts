import { type Line, row, rule, text, when } from './blocks.ts';
import {
  checkBlock,
  discountRow,
  fiscalLine,
  footer,
  head,
  type Origin,
  rowIfAny,
  type Shop,
  type Till,
  totalRow,
} from './frame.ts';
import { goodsLines, type PaperItem } from './goods.ts';
import { getOfdName, operators } from './operators.ts';
import type { Signs } from './signs.ts';
import { type Amount, formatMoney, toNumber } from './words.ts';

export interface PaperRefund extends Origin {
  refund_id?: string | number | null;
  original_receipt?: string | number | null;
  items?: PaperItem[] | null;
  total?: Amount;
  /** Of a sale on debt: what is written off the debt, and what is paid out. */
  from_debt_amount?: Amount;
  refund_to_cash?: Amount;
  refund_method?: string | null;
  cash_amount?: Amount;
  card_amount?: Amount;
  /** What would be the cash part goes back through this bank. */
  bank_name_left?: string | null;
  discount_amount?: Amount;
  service_fee_amount?: Amount;
  service_fee_name?: string | null;
  reason?: string | null;
  fiscal?: { check_number?: string | null; ticket_url?: string | null; qr_code?: string | null } | null;
}

const CASH = 'Қайтару/Возврат нал.:';
const CARD = 'Қайтару/Возврат карта:';

export function refundLines(refund: PaperRefund, shop: Shop, till: Till, signs: Signs): Line[] {
  const isFiscal = Boolean(refund.fiscal?.check_number);
  // What a bundle holds stands on the direct form alone.
  const items = (refund.items ?? []).map((item) =>
    signs.isDirect ? item : { ...item, chosen_components: null },
  );
  return [
    ...head(shop, till),
    row('ҚАЙТАРУ/ВОЗВРАТ', `№${refund.refund_id || ''}`, { bold: true, as: 'title' }),
    text(`Түпнұсқа чек/Оригинал чека: №${refund.original_receipt || ''}`, { as: 'original' }),
    rule(),
    ...items.flatMap((item, at) => goodsLines(item, at + 1, isFiscal, signs)),
    rule(),
    ...paidBack(refund),
    ...discountRow(refund.discount_amount, signs),
    ...rowIfAny(`${refund.service_fee_name || 'Обслуживание'}:`, refund.service_fee_amount, '', 'fee'),
    totalRow(refund.total),
    ...when(refund.reason, text(`Себебі/Причина: ${refund.reason}`, { as: 'reason' })),
    ...fiscalBlock(refund, signs),
    ...footer(shop),
  ];
}

function paidBack(refund: PaperRefund): Line[] {
  const total = toNumber(refund.total);
  const fromDebt = toNumber(refund.from_debt_amount);
  if (fromDebt > 0) {
    return [
      row('Қарызды есептен шығару/Списание с долга:', formatMoney(fromDebt)),
      ...rowIfAny(CASH, refund.refund_to_cash ?? total - fromDebt),
    ];
  }
  const left = refund.bank_name_left ? CARD : CASH;
  const parts = [...rowIfAny(left, refund.cash_amount), ...rowIfAny(CARD, refund.card_amount)];
  const isByCard = refund.refund_method === 'card';
  if (isByCard && toNumber(refund.card_amount) <= 0) return [row(CARD, formatMoney(total))];
  return parts.length > 0 ? parts : [row(CASH, formatMoney(total))];
}

function fiscalBlock({ fiscal }: PaperRefund, { isDirect }: Signs): Line[] {
  if (!fiscal) return [];
  // Through the driver a refund has names for the first three operators only.
  const operator = getOfdName(fiscal.ticket_url, isDirect ? operators : operators.slice(0, 3));
  return [
    rule(),
    ...fiscalLine('ФБ/ФП: ', fiscal.check_number),
    ...checkBlock(operator, fiscal.ticket_url, fiscal.qr_code),
  ];
}
