import { centredLine, linesIf, type PaperLine, row, separator, textLine } from './blocks.ts';
import { type Amount, formatMoney, formatReceiptDateTime, toNumber } from './format.ts';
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
import { loyaltyLines, type WithLoyalty } from './loyalty.ts';
import { getOfdName } from './operators.ts';
import type { Signs } from './signs.ts';

/**
 * The fiscal data of a sale. The server's answer to a new sale has the short names, a sale
 * from the history the long ones.
 */
interface FiscalRequisites {
  fiscal_number?: string | null;
  check_number?: string | null;
  fiscal_ticket_url?: string | null;
  ticket_url?: string | null;
  fiscal_qr_url?: string | null;
  qr_code?: string | null;
  fiscal_unique_number?: string | null;
  unique_number?: string | null;
  fiscal_registration_number?: string | null;
  registration_number?: string | null;
  fiscal_check_order_number?: string | number | null;
  check_order_number?: string | number | null;
  fiscal_address?: string | null;
  address?: string | null;
  fiscal_offline_mode?: boolean | null;
  offline_mode?: boolean | null;
  fiscal_datetime?: string | null;
  datetime?: string | null;
}

/**
 * A new sale, a sale from the history or a paid delivery. They name their amounts differently, so some
 * amounts have two fields here.
 */
export interface PaperSale extends RecordOrigin, FiscalRequisites, WithLoyalty {
  receipt_number?: string | number | null;
  /** The id that the server gave the sale, never the id in the till's database. */
  sale_id?: number | null;
  /** Only this computer has the sale. */
  _local?: boolean;
  items?: PaperItem[] | null;
  payment_method?: string | null;
  total?: Amount;
  total_amount?: Amount;
  received?: Amount;
  received_amount?: Amount;
  change?: Amount;
  change_amount?: Amount;
  cash_amount?: Amount;
  card_amount?: Amount;
  /**
   * If one of these fields is set, the left part of a mixed payment (`cash_amount`) went to a bank. Otherwise
   * it was cash. A new sale has the id of the bank account, an older sale the bank's name.
   */
  bank_account_id_left?: number | null;
  bank_name_left?: string | null;
  discount_amount?: Amount;
  service_fee_amount?: Amount;
  service_fee_percent?: Amount;
  service_fee_name?: string | null;
  delivery_cost?: Amount;
  fiscal?: FiscalRequisites | null;
}

const CASH_LABEL = 'Нақт./Наличные:';
const CARD_LABEL = 'Б.карта/Банк.карта:';

export const saleNumber = (sale: PaperSale): string => String(sale.receipt_number || sale.sale_id || '');

export function saleLines(sale: PaperSale, shop: Shop, context: PaperContext, signs: Signs): PaperLine[] {
  const number = saleNumber(sale);
  const total = toNumber(sale.total || sale.total_amount);
  const isFiscal = Boolean(sale.fiscal || sale.fiscal_number);
  const vat = shop.vat_rate ?? 0;
  return [
    ...headerLines(shop, context, centredLine(`Чек №${number}`)),
    row('САТУ/ПРОДАЖА', `№${number}`, { bold: true, as: 'title' }),
    separator(),
    ...(sale.items ?? []).flatMap((item, at) => goodsLines(item, at + 1, isFiscal, signs)),
    separator(),
    ...paymentRows(sale, total),
    ...discountRow(sale.discount_amount, signs),
    ...rowIfPositive(feeCaption(sale), sale.service_fee_amount, signs.feePlus, 'fee'),
    ...rowIfPositive(`${signs.van}Жеткізу/Доставка:`, sale.delivery_cost, '', 'delivery'),
    totalRow(total),
    ...loyaltyLines(sale, separator()),
    ...linesIf(
      vat > 0,
      textLine(`ҚҚС/НДС ${vat}%: ${formatMoney((total * vat) / (100 + vat))}`, { as: 'vat' }),
    ),
    ...(isFiscal ? fiscalDataLines(sale.fiscal || sale, shop, context) : []),
    ...footer(shop),
  ];
}

function paymentRows(sale: PaperSale, total: number): PaperLine[] {
  const leftLabel = sale.bank_account_id_left || sale.bank_name_left ? CARD_LABEL : CASH_LABEL;
  if (sale.payment_method === 'card') return [row(CARD_LABEL, formatMoney(total))];
  const paid =
    sale.payment_method === 'cash'
      ? [row(CASH_LABEL, formatMoney(sale.received || sale.received_amount))]
      : [...rowIfPositive(leftLabel, sale.cash_amount), ...rowIfPositive(CARD_LABEL, sale.card_amount)];
  return [...paid, ...rowIfPositive('Қайтарым/Сдача:', sale.change || sale.change_amount)];
}

function feeCaption({ service_fee_name, service_fee_percent }: PaperSale): string {
  const percent = service_fee_percent ? ` ${String(service_fee_percent).replace('.', ',')}%` : '';
  return `${service_fee_name || 'Обслуживание'}${percent}:`;
}

function fiscalDataLines(requisites: FiscalRequisites, shop: Shop, context: PaperContext): PaperLine[] {
  const url = requisites.fiscal_ticket_url || requisites.ticket_url;
  return [
    separator(),
    ...fiscalField('ЗНК/ЗНМ: ', requisites.fiscal_unique_number || requisites.unique_number),
    ...fiscalField('РНК/РНМ: ', requisites.fiscal_registration_number || requisites.registration_number),
    ...fiscalField('Чек №: ', requisites.fiscal_check_order_number || requisites.check_order_number),
    ...fiscalField('ФБ/ФП: ', requisites.fiscal_number || requisites.check_number),
    ...fiscalField(
      'Уақыты/Время: ',
      formatReceiptDateTime(requisites.fiscal_datetime || requisites.datetime) || context.date,
    ),
    ...fiscalField('', requisites.fiscal_address || requisites.address || shop.shop_address),
    ...linesIf(
      requisites.fiscal_offline_mode || requisites.offline_mode,
      centredLine('Чек сформирован в автономном режиме', { as: 'autonomous' }),
    ),
    ...verificationLines(getOfdName(url), url, requisites.fiscal_qr_url || requisites.qr_code),
  ];
}
