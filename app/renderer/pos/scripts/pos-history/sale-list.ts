/** A search brings two hundred rows, of which a dozen are seen: the others are made as the cashier scrolls to them. */
import { findById } from '../../lib/dom.ts';
import { makeHistoryRow } from './list-rows.ts';
import type { HistoryRow } from './records.ts';

/** A page of the server comes in one go. */
const ROWS_AT_ONCE = 20;

let lastRowObserver: IntersectionObserver | undefined;

export function setListContent(...content: Node[]): void {
  lastRowObserver?.disconnect();
  findById('historyList')?.replaceChildren(...content);
}

export function showRows(rows: HistoryRow[], isServerList: boolean): void {
  const list = findById('historyList');
  if (!list) return;
  const addRows = () => {
    const from = list.childElementCount;
    list.append(...rows.slice(from, from + ROWS_AT_ONCE).map((row) => makeHistoryRow(row, isServerList)));
    lastRowObserver?.disconnect();
    if (list.childElementCount < rows.length) lastRowObserver?.observe(list.lastElementChild!);
  };
  setListContent();
  // An empty list costs nothing to lay out, which scrolling asks for.
  list.scrollTo(0, 0);
  lastRowObserver = new IntersectionObserver((entries) => entries.at(-1)?.isIntersecting && addRows(), {
    root: list,
    rootMargin: '100px',
  });
  addRows();
}
