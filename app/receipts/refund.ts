/*
 * Builds the paper for a refund as a flat list of lines, which runs from the shop's header through
 * goods, payments and total to the fiscal data and the footer. The payment rows are chosen from
 * whichever amounts the record has, because a refund may lower a debt, go back by card or cash, or
 * name no split at all. The signs tell direct printing from the printer's driver, which affects
 * the goods and the operator's name.
 */
import { linesIf, type PaperLine, row, separator, textLine } from './blocks.ts';
import { type Amount, formatMoney, toNumber } from './format.ts';
import {
  discountRow,
  fiscalField,
  footer,
  headerLines,
  type PaperContext,
  type RecordOrigin,
  rowIfPositive,
  type Shop,
  totalRow,
  verificationLines,
} from './frame.ts';
import { goodsLines, type PaperItem } from './goods.ts';
import { fiscalOperators, getOfdName } from './operators.ts';
import type { Signs } from './signs.ts';

export interface PaperRefund extends RecordOrigin {
  refund_id?: string | number | null;
  original_receipt?: string | number | null;
  items?: PaperItem[] | null;
  total?: Amount;
  /** For a sale on debt: the amount that lowers the debt, and the amount that is paid out. */
  from_debt_amount?: Amount;
  /**
   * Zero is kept and prints no cash row. Null or undefined means that the paper works the amount
   * out as the total minus `from_debt_amount`.
   */
  refund_to_cash?: Amount;
  refund_method?: string | null;
  cash_amount?: Amount;
  card_amount?: Amount;
  /** If this is set, `cash_amount` goes back through this bank, not in cash. */
  bank_name_left?: string | null;
  discount_amount?: Amount;
  service_fee_amount?: Amount;
  service_fee_name?: string | null;
  reason?: string | null;
  /**
   * The object's presence adds the fiscal block at the end, while `check_number` decides whether
   * the goods are printed in their fiscal form.
   */
  fiscal?: { check_number?: string | null; ticket_url?: string | null; qr_code?: string | null } | null;
}

const CASH_LABEL = 'Қайтару/Возврат нал.:';
const CARD_LABEL = 'Қайтару/Возврат карта:';

export function refundLines(
  refund: PaperRefund,
  shop: Shop,
  context: PaperContext,
  signs: Signs,
): PaperLine[] {
  // An empty check number counts as not fiscal.
  const isFiscal = Boolean(refund.fiscal?.check_number);
  // For a refund, only direct printing shows the contents of a bundle.
  const items = (refund.items ?? []).map((item) =>
    signs.isDirect ? item : { ...item, chosen_components: null },
  );
  return [
    ...headerLines(shop, context),
    row('ҚАЙТАРУ/ВОЗВРАТ', `№${refund.refund_id || ''}`, { bold: true, as: 'title' }),
    textLine(`Түпнұсқа чек/Оригинал чека: №${refund.original_receipt || ''}`, { as: 'original' }),
    separator(),
    ...items.flatMap((item, at) => goodsLines(item, at + 1, isFiscal, signs)),
    separator(),
    ...refundPaymentRows(refund),
    ...discountRow(refund.discount_amount, signs),
    ...rowIfPositive(`${refund.service_fee_name || 'Обслуживание'}:`, refund.service_fee_amount, '', 'fee'),
    totalRow(refund.total),
    ...linesIf(refund.reason, textLine(`Себебі/Причина: ${refund.reason}`, { as: 'reason' })),
    ...fiscalDataLines(refund, signs),
    ...footer(shop),
  ];
}

/**
 * The order of the checks matters: a debt comes first and hides the other payment fields. With a
 * total of 5600 and 2000 taken off the debt, the rows show 2000 and, if `refund_to_cash` is not
 * given, 3600 in cash.
 */
function refundPaymentRows(refund: PaperRefund): PaperLine[] {
  const total = toNumber(refund.total);
  const fromDebt = toNumber(refund.from_debt_amount);
  if (fromDebt > 0) {
    return [
      row('Қарызды есептен шығару/Списание с долга:', formatMoney(fromDebt)),
      ...rowIfPositive(CASH_LABEL, refund.refund_to_cash ?? total - fromDebt),
    ];
  }
  // With a bank name set, both parts can carry the card label, and they stay two separate rows.
  const leftLabel = refund.bank_name_left ? CARD_LABEL : CASH_LABEL;
  const parts = [
    ...rowIfPositive(leftLabel, refund.cash_amount),
    ...rowIfPositive(CARD_LABEL, refund.card_amount),
  ];
  const isByCard = refund.refund_method === 'card';
  // A card refund without a positive card amount shows the whole total on the card, and the rows
  // in `parts` are not used.
  if (isByCard && toNumber(refund.card_amount) <= 0) return [row(CARD_LABEL, formatMoney(total))];
  // Without any positive part, the total is shown as cash, so a record that has just a total still
  // gets a payment row.
  return parts.length > 0 ? parts : [row(CASH_LABEL, formatMoney(total))];
}

function fiscalDataLines({ fiscal }: PaperRefund, { isDirect }: Signs): PaperLine[] {
  // The separator belongs to this block, so a refund without fiscal data gets no stray line before
  // the footer.
  if (!fiscal) return [];
  // Through the printer's driver, a refund names only the first three operators of the list. For all others
  // it says just "Оператор ФД".
  const operator = getOfdName(fiscal.ticket_url, isDirect ? fiscalOperators : fiscalOperators.slice(0, 3));
  return [
    separator(),
    ...fiscalField('ФБ/ФП: ', fiscal.check_number),
    ...verificationLines(operator, fiscal.ticket_url, fiscal.qr_code),
  ];
}
