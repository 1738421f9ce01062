/**
 * Draws the rows of the history. A search finds up to 200 rows, but only a dozen are visible. The others are
 * made when the cashier scrolls.
 */
import { findById } from '../../lib/dom.ts';
import { makeHistoryRow } from './list-rows.ts';
import type { HistoryRow } from './records.ts';

/** As many as a page from the server has. */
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
  // Scroll while the list is empty. Scrolling makes the browser lay out the list, and an
  // empty one takes no time.
  list.scrollTo(0, 0);
  lastRowObserver = new IntersectionObserver((entries) => entries.at(-1)?.isIntersecting && addRows(), {
    root: list,
    rootMargin: '100px',
  });
  addRows();
}
