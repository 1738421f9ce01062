import { centred, type Line, row, rule, text, when } from './blocks.ts';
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
import { loyaltyLines, type WithLoyalty } from './loyalty.ts';
import { getOfdName } from './operators.ts';
import type { Signs } from './signs.ts';
import { type Amount, formatMoney, formatReceiptDateTime, toNumber } from './words.ts';

/** The answer to a sale has the short names, a sale of the history the long ones. */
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

/** A fresh sale, one of the history or a paid delivery: each names its amounts in its own way. */
export interface PaperSale extends Origin, FiscalRequisites, WithLoyalty {
  receipt_number?: string | number | null;
  /** The server's own id, never a row of the till's database. */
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
  /** The left part of a mixed payment went to a bank, too: a fresh sale has its account's id, an older one the name. */
  bank_account_id_left?: number | null;
  bank_name_left?: string | null;
  discount_amount?: Amount;
  service_fee_amount?: Amount;
  service_fee_percent?: Amount;
  service_fee_name?: string | null;
  delivery_cost?: Amount;
  fiscal?: FiscalRequisites | null;
}

const CASH = 'Нақт./Наличные:';
const CARD = 'Б.карта/Банк.карта:';

export const saleNumber = (sale: PaperSale): string => String(sale.receipt_number || sale.sale_id || '');

export function saleLines(sale: PaperSale, shop: Shop, till: Till, signs: Signs): Line[] {
  const number = saleNumber(sale);
  const total = toNumber(sale.total || sale.total_amount);
  const isFiscal = Boolean(sale.fiscal || sale.fiscal_number);
  const vat = shop.vat_rate ?? 0;
  return [
    ...head(shop, till, centred(`Чек №${number}`)),
    row('САТУ/ПРОДАЖА', `№${number}`, { bold: true, as: 'title' }),
    rule(),
    ...(sale.items ?? []).flatMap((item, at) => goodsLines(item, at + 1, isFiscal, signs)),
    rule(),
    ...payments(sale, total),
    ...discountRow(sale.discount_amount, signs),
    ...rowIfAny(feeCaption(sale), sale.service_fee_amount, signs.feePlus, 'fee'),
    ...rowIfAny(`${signs.van}Жеткізу/Доставка:`, sale.delivery_cost, '', 'delivery'),
    totalRow(total),
    ...loyaltyLines(sale, rule()),
    ...when(vat > 0, text(`ҚҚС/НДС ${vat}%: ${formatMoney((total * vat) / (100 + vat))}`, { as: 'vat' })),
    ...(isFiscal ? fiscalBlock(sale.fiscal || sale, shop, till) : []),
    ...footer(shop),
  ];
}

function payments(sale: PaperSale, total: number): Line[] {
  const left = sale.bank_account_id_left || sale.bank_name_left ? CARD : CASH;
  if (sale.payment_method === 'card') return [row(CARD, formatMoney(total))];
  const paid =
    sale.payment_method === 'cash'
      ? [row(CASH, formatMoney(sale.received || sale.received_amount))]
      : [...rowIfAny(left, sale.cash_amount), ...rowIfAny(CARD, sale.card_amount)];
  return [...paid, ...rowIfAny('Қайтарым/Сдача:', sale.change || sale.change_amount)];
}

function feeCaption({ service_fee_name, service_fee_percent }: PaperSale): string {
  const percent = service_fee_percent ? ` ${String(service_fee_percent).replace('.', ',')}%` : '';
  return `${service_fee_name || 'Обслуживание'}${percent}:`;
}

function fiscalBlock(from: FiscalRequisites, shop: Shop, till: Till): Line[] {
  const url = from.fiscal_ticket_url || from.ticket_url;
  return [
    rule(),
    ...fiscalLine('ЗНК/ЗНМ: ', from.fiscal_unique_number || from.unique_number),
    ...fiscalLine('РНК/РНМ: ', from.fiscal_registration_number || from.registration_number),
    ...fiscalLine('Чек №: ', from.fiscal_check_order_number || from.check_order_number),
    ...fiscalLine('ФБ/ФП: ', from.fiscal_number || from.check_number),
    ...fiscalLine(
      'Уақыты/Время: ',
      formatReceiptDateTime(from.fiscal_datetime || from.datetime) || till.date,
    ),
    ...fiscalLine('', from.fiscal_address || from.address || shop.shop_address),
    ...when(
      from.fiscal_offline_mode || from.offline_mode,
      centred('Чек сформирован в автономном режиме', { as: 'autonomous' }),
    ),
    ...checkBlock(getOfdName(url), url, from.fiscal_qr_url || from.qr_code),
  ];
}
