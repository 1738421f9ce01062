/** The request as one sheet that fits the screen: a photo of it is enough for the supplier. */
import { make } from '../../../lib/elements.ts';
import { cashier } from '../../lib/context.ts';
import { icon } from '../../lib/parts.ts';
import {
  _resolveDateISO,
  exchangeLines,
  lineAmount,
  orderLines,
  orderTotal,
  type SupplyCartEntry,
  state,
} from './state.ts';
import { _formatDateLabel, money, quantityText } from './texts.ts';

export function requestDocument(): HTMLElement[] {
  const [order, exchange] = [orderLines(), exchangeLines()];
  const head = make(
    'div',
    { className: 'csr-doc-head' },
    ...headRow('Магазин:', _csrShopName()),
    ...headRow('Кассир:', _csrCashierName()),
    ...headRow('Поставщик:', state.selectedSupplier?.name || '—'),
    ...headRow('Привезти:', _formatDateLabel(_resolveDateISO())),
  );
  const lines = make(
    'div',
    { className: `csr-doc-lines${order.length > 20 ? ' tight' : ''}` },
    ...order.map(orderRow),
  );
  lines.style.columnCount = String(order.length > 30 ? 3 : order.length > 14 ? 2 : 1);
  return [
    make('h2', { className: 'csr-doc-title' }, 'ЗАЯВКА НА ТОВАР'),
    head,
    lines,
    ...(exchange.length ? [exchangeBlock(exchange)] : []),
    make(
      'p',
      { className: 'csr-doc-total' },
      `Итого к заказу: ${money(orderTotal())} · позиций: ${order.length}`,
    ),
  ];
}

function _csrShopName(): string | undefined {
  return (
    window.receiptSettings?.shop_name ||
    (typeof POS_REGISTER_NAME === 'string' ? POS_REGISTER_NAME : undefined)
  );
}

function _csrCashierName(): string | undefined {
  const user = cashier();
  return user?.display_name || user?.full_name || user?.username;
}

function headRow(label: string, value?: string): HTMLElement[] {
  return value
    ? [make('p', {}, make('span', { className: 'muted' }, `${label} `), make('b', {}, value))]
    : [];
}

function orderRow(line: SupplyCartEntry, at: number): HTMLElement {
  return make(
    'p',
    {},
    make('span', { className: 'muted' }, `${at + 1}. `),
    make('span', {}, `${line.product.name} `),
    make('b', {}, `${quantityText(line)} `),
    make('span', {}, money(lineAmount(line))),
  );
}

function exchangeBlock(lines: SupplyCartEntry[]): HTMLElement {
  const hint = make('span', { className: 'muted' }, ' (вернуть поставщику)');
  return make(
    'div',
    { className: 'csr-doc-exchange' },
    make('div', {}, icon('arrow-left-right'), make('b', {}, ' На обмен'), hint),
    ...lines.map((line) => make('p', {}, `• ${line.product.name} — ${quantityText(line)}`)),
  );
}
