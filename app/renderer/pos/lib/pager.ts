import { make } from '../../lib/elements.ts';
import { icon } from './parts.ts';

/** The pager's entries; null stands for pages that are left out. */
export function pageEntries(current: number, total: number): (number | null)[] {
  const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, at) => from + at);
  if (total <= 7) return range(1, total);
  return [
    1,
    ...(current > 3 ? [null] : []),
    ...range(Math.max(2, current - 1), Math.min(total - 1, current + 1)),
    ...(current < total - 2 ? [null] : []),
    total,
  ];
}

/** The keys under a list: back, the pages around this one, forward. */
export function pageKeys(current: number, total: number, go: (page: number) => void): HTMLElement[] {
  const key = (page: number, face: Node | string, more: Partial<HTMLButtonElement>) =>
    make('button', { type: 'button', className: 'key', onclick: () => go(page), ...more }, face);
  const step = (page: number, side: string, ariaLabel: string) =>
    key(page, icon(`chevron-${side}`), {
      ariaLabel,
      disabled: page < 1 || page > total,
    });
  return [
    step(current - 1, 'left', 'Предыдущая страница'),
    ...pageEntries(current, total).map((page) =>
      page
        ? key(page, String(page), page === current ? { className: 'key active' } : {})
        : make('span', {}, '...'),
    ),
    step(current + 1, 'right', 'Следующая страница'),
  ];
}
