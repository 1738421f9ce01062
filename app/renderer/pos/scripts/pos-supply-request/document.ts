/** The whole request on one screen, so that a photo of it is enough for the supplier. */
import { makeElement } from '../../../lib/elements.ts';
import { currentCashier } from '../../lib/context.ts';
import { icon } from '../../lib/small-elements.ts';
import {
  _resolveDateISO,
  exchangeLines,
  lineAmount,
  orderLines,
  orderTotal,
  type SupplyCartEntry,
  state,
} from './state.ts';
import { _formatDateLabel, formatTengeAndTiyn, quantityText } from './texts.ts';

/**
 * Builds the elements from the state of this moment and leaves it to the caller to put them on the
 * page. Later changes of the cart appear only after it is called again.
 */
export function createRequestDocument(): HTMLElement[] {
  const [order, exchange] = [orderLines(), exchangeLines()];
  const head = makeElement(
    'div',
    { className: 'csr-doc-head' },
    ...headRow('Магазин:', _csrShopName()),
    ...headRow('Кассир:', _csrCashierName()),
    ...headRow('Поставщик:', state.selectedSupplier?.name || '—'),
    ...headRow('Привезти:', _formatDateLabel(_resolveDateISO())),
  );
  const lines = makeElement(
    'div',
    { className: `csr-doc-lines${order.length > 20 ? ' tight' : ''}` },
    ...order.map(orderRow),
  );
  // Up to 14 ordered lines stand in one column, 15 to 30 in two, 31 or more in three. Exchange
  // goods don't count here, since they have their own block below.
  lines.style.columnCount = String(order.length > 30 ? 3 : order.length > 14 ? 2 : 1);
  return [
    makeElement('h2', { className: 'csr-doc-title' }, 'ЗАЯВКА НА ТОВАР'),
    head,
    lines,
    ...(exchange.length ? [exchangeBlock(exchange)] : []),
    makeElement(
      'p',
      { className: 'csr-doc-total' },
      `Итого к заказу: ${formatTengeAndTiyn(orderTotal())} · позиций: ${order.length}`,
    ),
  ];
}

/**
 * The typeof check is needed because reading a global that was never declared throws an error.
 * With no name at all the result is undefined and the head has no shop row.
 */
function _csrShopName(): string | undefined {
  return (
    window.receiptSettings?.shop_name ||
    (typeof POS_REGISTER_NAME === 'string' ? POS_REGISTER_NAME : undefined)
  );
}

/**
 * The first name that is not empty wins, from the display name down to the login.
 */
function _csrCashierName(): string | undefined {
  const user = currentCashier();
  return user?.display_name || user?.full_name || user?.username;
}

/**
 * Returns a list so that a row without a value adds nothing when it is spread into the head. The
 * supplier row passes a dash and therefore stays.
 */
function headRow(label: string, value?: string): HTMLElement[] {
  return value
    ? [
        makeElement(
          'p',
          {},
          makeElement('span', { className: 'muted' }, `${label} `),
          makeElement('b', {}, value),
        ),
      ]
    : [];
}

/**
 * The index from map starts at 0, so the first line gets number 1.
 */
function orderRow(line: SupplyCartEntry, at: number): HTMLElement {
  return makeElement(
    'p',
    {},
    makeElement('span', { className: 'muted' }, `${at + 1}. `),
    makeElement('span', {}, `${line.product.name} `),
    makeElement('b', {}, `${quantityText(line)} `),
    makeElement('span', {}, formatTengeAndTiyn(lineAmount(line))),
  );
}

/**
 * These lines show a quantity but no price.
 */
function exchangeBlock(lines: SupplyCartEntry[]): HTMLElement {
  const hint = makeElement('span', { className: 'muted' }, ' (вернуть поставщику)');
  return makeElement(
    'div',
    { className: 'csr-doc-exchange' },
    makeElement('div', {}, icon('arrow-left-right'), makeElement('b', {}, ' На обмен'), hint),
    ...lines.map((line) => makeElement('p', {}, `• ${line.product.name} — ${quantityText(line)}`)),
  );
}
