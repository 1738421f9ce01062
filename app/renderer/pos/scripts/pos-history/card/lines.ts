/*
 * Fills the list of lines in the details, for a sale with its goods and for a repayment with the
 * receipts that it covers. Both kinds build rows of a name and a sum in one common layout and then
 * replace the whole list, so nothing of the previous choice remains. Sums and texts go in as nodes
 * or strings, not as HTML.
 */
import { readComponents } from '../../../../../records/chosen-components.ts';
import { makeElement } from '../../../../lib/elements.ts';
import { amountOrZero, formatTenge, tengeNodes } from '../../../lib/amounts.ts';
import { findById } from '../../../lib/dom.ts';
import { smallIcon } from '../../../lib/small-elements.ts';
import type { HistoryDebtPayment, HistoryLine } from '../records.ts';

/**
 * Both parts are lists, so a name can mix text with small elements. The sum column is created even
 * when it is empty, which keeps the same two children in each row.
 */
function makeLine(name: (Node | string)[], sum: (Node | string)[] = [], className = ''): HTMLElement {
  return makeElement(
    'div',
    { className: `history-line ${className}` },
    makeElement('div', {}, ...name),
    makeElement('div', { className: 'history-line-sum' }, ...sum),
  );
}

const replaceLines = (entries: HTMLElement[]) => findById('historyItemsList')?.replaceChildren(...entries);

export function drawSaleLines(lines: HistoryLine[]): void {
  // An empty sale gets a muted placeholder row, so the list isn't left blank.
  replaceLines(lines.length > 0 ? lines.map(makeSaleLine) : [makeLine(['Нет позиций'], [], 'muted')]);
}

function makeSaleLine(line: HistoryLine): HTMLElement {
  // A stored total wins, even if it is 0. Only a line without one is computed: 3 pieces at 200
  // give 600.
  const total = amountOrZero(line.total ?? line.quantity * line.price);
  // The total is already reduced by the discount. With a total of 900 and a discount of 100, the
  // row shows 1000 crossed out and then 900.
  const discount = amountOrZero(line.discount);
  const componentTexts = readComponents(line.chosen_components).map(({ name, quantity }) =>
    amountOrZero(quantity) > 1 ? `${quantity}× ${name}` : name,
  );
  return makeLine(
    [
      line.name || 'Товар',
      ...(componentTexts.length > 0
        ? [
            makeElement(
              'small',
              { className: 'history-parts' },
              smallIcon('package'),
              ` ${componentTexts.join(', ')}`,
            ),
          ]
        : []),
      makeElement('small', {}, `${line.quantity} x ${formatTenge(line.price)}`),
    ],
    [...(discount > 0 ? [makeElement('s', {}, formatTenge(total + discount))] : []), ...tengeNodes(total)],
    discount > 0 ? 'discounted' : '',
  );
}

export function drawRepaymentLines({ customer_name, payments, total_amount }: HistoryDebtPayment): void {
  const customer = `Клиент: ${customer_name ?? ''}`;
  // A part without a receipt number is named by its comment, or by a general word if that is empty
  // too.
  const coveredReceipts = (payments ?? []).map(({ receipt_number, comment, amount }) =>
    makeLine([receipt_number ? `Чек №${receipt_number}` : comment || 'Погашение'], tengeNodes(amount)),
  );
  // With covered receipts the customer becomes a heading without a sum, because each receipt shows
  // its own. Without them a single row carries the customer and the whole amount.
  replaceLines(
    coveredReceipts.length > 0
      ? [makeLine([customer], [], 'heading'), ...coveredReceipts]
      : [makeLine([customer], tengeNodes(total_amount))],
  );
}
