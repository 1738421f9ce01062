import { type PaperLine, row } from './blocks.ts';
import { type Amount, formatMoney, toNumber } from './format.ts';

export interface LoyaltyReceiptInfo {
  name?: string | null;
  card_code?: string | null;
  discount_amount?: Amount;
  bonus_spent?: Amount;
  bonus_accrued?: Amount;
  balance?: Amount;
}

export interface WithLoyalty {
  loyalty?: LoyaltyReceiptInfo | null;
}

/**
 * The rows about the member, as label and value. Their signs are plain "+" and "-", which print with
 * and without the printer's driver.
 */
export function _loyaltyReceiptLines({ loyalty }: WithLoyalty): [string, string][] {
  if (!loyalty?.name) return [];
  const card = loyalty.card_code ? ` ...${String(loyalty.card_code).slice(-4)}` : '';
  const rows: [string, string][] = [['Клиент:', [...loyalty.name].slice(0, 24).join('') + card]];
  const amounts = [
    ['Жеңілдік/Скидка клиента:', '-', loyalty.discount_amount],
    ['Бонуспен/Бонусами:', '-', loyalty.bonus_spent],
    ['Есептелді/Начислено бонусов:', '+', loyalty.bonus_accrued],
  ] as const;
  for (const [label, sign, amount] of amounts) {
    if (toNumber(amount) > 0) rows.push([label, sign + formatBonuses(amount)]);
  }
  if (loyalty.balance != null) rows.push(['Қалдық/Баланс бонусов:', formatBonuses(loyalty.balance)]);
  return rows;
}

/** The rows about the member below a divider, or no rows if the customer is not a member. */
export function loyaltyLines(record: WithLoyalty, divider: PaperLine): PaperLine[] {
  const rows = _loyaltyReceiptLines(record).map(([label, value]) => row(label, value, { as: 'loyalty' }));
  return rows.length > 0 ? [divider, ...rows] : [];
}

function formatBonuses(amount: Amount): string {
  const rounded = Math.round(toNumber(amount) * 100) / 100;
  return Number.isInteger(rounded) ? formatMoney(rounded) : rounded.toFixed(2).replace('.', ',');
}
