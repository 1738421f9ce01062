/*
 * Builds the row of page buttons under a list. `pagerButtons` gets the numbers and gaps from
 * `pagerEntries` and adds an arrow on either side. No state is kept here: a click only passes the
 * wanted page to `openPage`.
 */
import { makeElement } from '../../lib/elements.ts';
import { icon } from './small-elements.ts';

/** The page numbers of the pager. Null stands for pages that are left out. */
export function pagerEntries(current: number, total: number): (number | null)[] {
  const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, at) => from + at);
  if (total <= 7) return range(1, total);
  // Page 5 of 9 gives 1, null, 4, 5, 6, null, 9. On page 3 the range 2 to 4 directly follows the
  // 1, so there is no left gap.
  return [
    1,
    ...(current > 3 ? [null] : []),
    ...range(Math.max(2, current - 1), Math.min(total - 1, current + 1)),
    ...(current < total - 2 ? [null] : []),
    total,
  ];
}

/** The buttons under a list: back, the pages around the current one, forward. */
export function pagerButtons(
  current: number,
  total: number,
  openPage: (page: number) => void,
): HTMLElement[] {
  // `options` is spread last, so that the current page can replace the class name.
  const pageButton = (page: number, face: Node | string, options: Partial<HTMLButtonElement>) =>
    makeElement(
      'button',
      { type: 'button', className: 'key', onclick: () => openPage(page), ...options },
      face,
    );
  const stepButton = (page: number, side: string, ariaLabel: string) =>
    pageButton(page, icon(`chevron-${side}`), {
      ariaLabel,
      disabled: page < 1 || page > total,
    });
  return [
    stepButton(current - 1, 'left', 'Предыдущая страница'),
    ...pagerEntries(current, total).map((page) =>
      page
        ? pageButton(page, String(page), page === current ? { className: 'key active' } : {})
        : makeElement('span', {}, '...'),
    ),
    stepButton(current + 1, 'right', 'Следующая страница'),
  ];
}
