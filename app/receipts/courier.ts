/** The paper for a courier: what to deliver, where, and whether to collect money. */
import {
  centredLine,
  doubleSize,
  heavySeparator,
  linesIf,
  type PaperLine,
  row,
  separator,
  textLine,
} from './blocks.ts';
import { type Amount, formatMoney, getUnitBilingual, toNumber, unitNameOrOriginal } from './format.ts';
import { componentLines, nameLine, type PaperItem, priceRow } from './goods.ts';
import type { Signs } from './signs.ts';

export interface PaperOrder {
  order_number?: string | number | null;
  /** Printed as the server sends it. */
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

export function courierLines(order: PaperOrder, signs: Signs): PaperLine[] {
  const amountText = (amount: Amount) => `${formatMoney(amount)} ${signs.currency}`;
  const unitName = signs.isDirect ? getUnitBilingual : unitNameOrOriginal;
  const total = amountText(order.total_amount);
  return [
    centredLine('ЗАКАЗ НА ДОСТАВКУ', { bold: true, as: 'title' }),
    centredLine('ЖЕТКІЗУ ТАПСЫРЫСЫ', { as: 'subtitle' }),
    centredLine(`№ ${order.order_number || '—'}`, { bold: true, as: 'number' }),
    ...linesIf(order.created_at, centredLine(`${order.created_at}`, { as: 'date' })),
    separator(),
    ...fieldLines('КЛИЕНТ', order.recipient_name || '—'),
    ...fieldLines('ТЕЛ', order.recipient_phone),
    ...fieldLines('АДРЕС', order.delivery_address, 'address'),
    ...fieldLines('КУРЬЕР', order.courier_name),
    ...fieldLines('ДОСТАВИТЬ', order.delivery_time),
    ...fieldLines('ПРИМЕЧАНИЕ', order.notes),
    separator(),
    ...(order.items ?? []).flatMap((item, at) => [
      nameLine(at + 1, item.product_name || item.name),
      ...componentLines(item, signs),
      priceRow(item, toNumber(item.quantity), unitName(item.unit)),
    ]),
    ...linesIf(
      toNumber(order.delivery_cost) > 0,
      separator(),
      row(`${signs.van}Доставка / Жеткізу`, amountText(order.delivery_cost), { as: 'delivery' }),
    ),
    row('ИТОГО:', total, { bold: true, as: 'total' }),
    heavySeparator(),
    ...(order.payment_status === 'paid' ? paidLines(order, total, signs) : amountDueLines(total)),
    heavySeparator(),
    centredLine('Внимание: чек НЕ фискальный.', { as: 'footer' }),
    centredLine('Фискальный чек выдаётся при оплате.', { as: 'footer' }),
  ];
}

const fieldLines = (caption: string, value: unknown, as: PaperLine['as'] = 'field') =>
  linesIf(value, textLine(`${caption}: ${value}`, { indent: 2, as }));

function paidLines(
  { payment_method, receipt_number }: PaperOrder,
  total: string,
  { tick }: Signs,
): PaperLine[] {
  const method = payment_method === 'cash' ? 'наличные' : payment_method === 'card' ? 'карта' : 'смешанная';
  return [
    centredLine(`${tick}ОПЛАЧЕНО${payment_method ? ` (${method})` : ''}`, { bold: true }),
    centredLine(total, { ...doubleSize, as: 'sum' }),
    ...linesIf(receipt_number, centredLine(`Чек: #${receipt_number}`, { as: 'receipt' })),
    centredLine('Не брать деньги с клиента', { bold: true, as: 'hint' }),
  ];
}

function amountDueLines(total: string): PaperLine[] {
  return [
    centredLine('К ОПЛАТЕ КУРЬЕРУ', { bold: true }),
    centredLine(total, { ...doubleSize, as: 'expected' }),
    centredLine('Взять с клиента при получении', { bold: true, as: 'hint' }),
  ];
}
