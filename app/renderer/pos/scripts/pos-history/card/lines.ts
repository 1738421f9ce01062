import { make } from '../../../../lib/elements.ts';
import { amountOf, tenge, tengeNodes } from '../../../lib/amounts.ts';
import { find } from '../../../lib/dom.ts';
import { smallIcon } from '../../../lib/parts.ts';
import type { HistoryDebtPayment, HistoryLine } from '../records.ts';

function entry(name: (Node | string)[], sum: (Node | string)[] = [], className = ''): HTMLElement {
  return make(
    'div',
    { className: `history-line ${className}` },
    make('div', {}, ...name),
    make('div', { className: 'history-line-sum' }, ...sum),
  );
}

const fill = (entries: HTMLElement[]) => find('historyItemsList')?.replaceChildren(...entries);

export function drawLines(lines: HistoryLine[]): void {
  fill(lines.length > 0 ? lines.map(saleLine) : [entry(['Нет позиций'], [], 'muted')]);
}

function saleLine(line: HistoryLine): HTMLElement {
  const total = amountOf(line.total ?? line.quantity * line.price);
  const discount = amountOf(line.discount);
  const chosen = Array.isArray(line.chosen_components) ? line.chosen_components : [];
  const parts = chosen.map(({ name, quantity }) => (amountOf(quantity) > 1 ? `${quantity}× ${name}` : name));
  return entry(
    [
      line.name || 'Товар',
      ...(parts.length > 0
        ? [make('small', { className: 'history-parts' }, smallIcon('package'), ` ${parts.join(', ')}`)]
        : []),
      make('small', {}, `${line.quantity} x ${tenge(line.price)}`),
    ],
    [...(discount > 0 ? [make('s', {}, tenge(total + discount))] : []), ...tengeNodes(total)],
    discount > 0 ? 'discounted' : '',
  );
}

export function drawRepaymentLines({ customer_name, payments, total_amount }: HistoryDebtPayment): void {
  const customer = `Клиент: ${customer_name ?? ''}`;
  const covered = (payments ?? []).map(({ receipt_number, comment, amount }) =>
    entry([receipt_number ? `Чек №${receipt_number}` : comment || 'Погашение'], tengeNodes(amount)),
  );
  fill(
    covered.length > 0
      ? [entry([customer], [], 'heading'), ...covered]
      : [entry([customer], tengeNodes(total_amount))],
  );
}
