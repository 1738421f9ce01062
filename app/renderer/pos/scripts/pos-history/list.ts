/** A search brings two hundred rows, of which a dozen are seen: the others are made as the cashier scrolls to them. */
import { find } from '../../lib/dom.ts';
import type { HistoryRow } from './records.ts';
import { historyRow } from './rows.ts';

/** A page of the server comes in one go. */
const ROWS_AT_ONCE = 20;

let lastRow: IntersectionObserver | undefined;

export function showInList(...content: Node[]): void {
  lastRow?.disconnect();
  find('historyList')?.replaceChildren(...content);
}

export function showRows(rows: HistoryRow[], isWithServer: boolean): void {
  const list = find('historyList');
  if (!list) return;
  const addRows = () => {
    const from = list.childElementCount;
    list.append(...rows.slice(from, from + ROWS_AT_ONCE).map((row) => historyRow(row, isWithServer)));
    lastRow?.disconnect();
    if (list.childElementCount < rows.length) lastRow?.observe(list.lastElementChild!);
  };
  showInList();
  // An empty list costs nothing to lay out, which scrolling asks for.
  list.scrollTo(0, 0);
  lastRow = new IntersectionObserver((seen) => seen.at(-1)?.isIntersecting && addRows(), {
    root: list,
    rootMargin: '100px',
  });
  addRows();
}
