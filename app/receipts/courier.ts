/** The courier's slip: what goes where, and whether money is to be collected. */
import { centred, double, heavyRule, type Line, row, rule, text, when } from './blocks.ts';
import { componentLines, nameLine, type PaperItem, priceRow } from './goods.ts';
import type { Signs } from './signs.ts';
import { type Amount, formatMoney, getUnitBilingual, toNumber, unitOrOwnName } from './words.ts';

export interface PaperOrder {
  order_number?: string | number | null;
  /** Printed as the server wrote it. */
  created_at?: string | null;
  recipient_name?: string | null;
  recipient_phone?: string | null;
  delivery_address?: string | null;
  courier_name?: string | null;
  delivery_time?: string | null;
  notes?: string | null;
  items?: PaperItem[] | null;
  delivery_cost?: Amount;
  total_amount?: Amount;
  payment_status?: string | null;
  payment_method?: string | null;
  receipt_number?: string | number | null;
}

export function courierLines(order: PaperOrder, signs: Signs): Line[] {
  const money = (amount: Amount) => `${formatMoney(amount)} ${signs.currency}`;
  const unitOf = signs.isDirect ? getUnitBilingual : unitOrOwnName;
  const total = money(order.total_amount);
  return [
    centred('ЗАКАЗ НА ДОСТАВКУ', { bold: true, as: 'title' }),
    centred('ЖЕТКІЗУ ТАПСЫРЫСЫ', { as: 'subtitle' }),
    centred(`№ ${order.order_number || '—'}`, { bold: true, as: 'number' }),
    ...when(order.created_at, centred(`${order.created_at}`, { as: 'date' })),
    rule(),
    ...field('КЛИЕНТ', order.recipient_name || '—'),
    ...field('ТЕЛ', order.recipient_phone),
    ...field('АДРЕС', order.delivery_address, 'address'),
    ...field('КУРЬЕР', order.courier_name),
    ...field('ДОСТАВИТЬ', order.delivery_time),
    ...field('ПРИМЕЧАНИЕ', order.notes),
    rule(),
    ...(order.items ?? []).flatMap((item, at) => [
      nameLine(at + 1, item.product_name || item.name),
      ...componentLines(item, signs),
      priceRow(item, toNumber(item.quantity), unitOf(item.unit)),
    ]),
    ...when(
      toNumber(order.delivery_cost) > 0,
      rule(),
      row(`${signs.van}Доставка / Жеткізу`, money(order.delivery_cost), { as: 'delivery' }),
    ),
    row('ИТОГО:', total, { bold: true, as: 'total' }),
    heavyRule(),
    ...(order.payment_status === 'paid' ? paid(order, total, signs) : toCollect(total)),
    heavyRule(),
    centred('Внимание: чек НЕ фискальный.', { as: 'footer' }),
    centred('Фискальный чек выдаётся при оплате.', { as: 'footer' }),
  ];
}

const field = (caption: string, value: unknown, as: Line['as'] = 'field') =>
  when(value, text(`${caption}: ${value}`, { indent: 2, as }));

function paid({ payment_method, receipt_number }: PaperOrder, total: string, { tick }: Signs): Line[] {
  const method = payment_method === 'cash' ? 'наличные' : payment_method === 'card' ? 'карта' : 'смешанная';
  return [
    centred(`${tick}ОПЛАЧЕНО${payment_method ? ` (${method})` : ''}`, { bold: true }),
    centred(total, { ...double, as: 'sum' }),
    ...when(receipt_number, centred(`Чек: #${receipt_number}`, { as: 'receipt' })),
    centred('Не брать деньги с клиента', { bold: true, as: 'hint' }),
  ];
}

function toCollect(total: string): Line[] {
  return [
    centred('К ОПЛАТЕ КУРЬЕРУ', { bold: true }),
    centred(total, { ...double, as: 'expected' }),
    centred('Взять с клиента при получении', { bold: true, as: 'hint' }),
  ];
}
