/*
 * Turns a page position into a row of buttons: the page list, with gaps for skipped pages, goes
 * between two arrows, and a press only calls `go`.
 */
import { make } from '../../../lib/elements.ts';

const ALL_NUMBERS_UP_TO = 7;

/** The pages that get a key; null is a gap. */
export function pageNumbers(current: number, count: number): (number | null)[] {
  const all = Array.from({ length: count }, (_, at) => at + 1);
  if (count <= ALL_NUMBERS_UP_TO) return all;
  const shown = all.filter((page) => page === 1 || page === count || Math.abs(page - current) <= 1);
  // Page 5 of 10 keeps 1, 4, 5, 6, 10, which become 1, null, 4, 5, 6, null, 10.
  return shown.flatMap((page, at) => (at > 0 && page - shown[at - 1]! > 1 ? [null, page] : [page]));
}

export function renderPosPager(current: number, count: number, go: (page: number) => void): HTMLElement[] {
  if (count < 2) return [];
  const key = (page: number, face: string) =>
    make(
      'button',
      {
        type: 'button',
        className: page === current ? 'btn active' : 'btn',
        disabled: page === current || page < 1 || page > count,
        onclick: () => go(page),
      },
      face,
    );
  const numbers = pageNumbers(current, count).map((page) =>
    page ? key(page, String(page)) : make('span', {}, '…'),
  );
  // At either end, one arrow gets page 0 or `count + 1`, which `key` disables.
  return [key(current - 1, '‹'), ...numbers, key(current + 1, '›')];
}
