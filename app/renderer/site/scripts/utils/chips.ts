/*
 * Shows the active filters of a list as chips with a cross. The DOM is the only state: a chip is
 * found again by its `data-filter` value, and the page learns of a removal through its own global
 * functions.
 */
import { makeElement } from '../../../lib/elements.ts';
import { makeCrossButton } from '../../lib/cross-button.ts';
import { callPageFunction } from '../../lib/page-function.ts';

function findChip(container: Element, filter: string): HTMLElement | undefined {
  // Compares the values in code instead of building a selector, so a filter may contain quotes or
  // brackets.
  return [...container.querySelectorAll<HTMLElement>('.filter-chip')].find(
    (chip) => chip.dataset.filter === filter,
  );
}

function appendChip(container: Element, label: string, filter: string, close: () => void): void {
  const button = makeCrossButton('filter-chip-close', 'Убрать фильтр', close);
  const chip = makeElement('div', { className: 'filter-chip' }, makeElement('span', {}, label), button);
  chip.dataset.filter = filter;
  container.append(chip);
}

/** When the chip is removed, the page's function `onFilterRemove` is called. */
export function addFilterChip(containerId: string, label: string, filter: string): void {
  const container = document.getElementById(containerId);
  // A filter that already has a chip keeps it, with its old label.
  if (!container || findChip(container, filter)) return;
  appendChip(container, label, filter, () => removeFilterChip(containerId, filter));
}

export function removeFilterChip(containerId: string, filter: string): void {
  const container = document.getElementById(containerId);
  if (!container) return;
  // The page is told even if there was no such chip, but not if the container is missing.
  findChip(container, filter)?.remove();
  callPageFunction('onFilterRemove', filter);
}

export function updateDateFilterChip({
  fromId = 'date-from',
  toId = 'date-to',
  containerId = 'filter-chips',
  clearCallback = 'clearDateFilter',
} = {}): void {
  const [from, to] = [fromId, toId].map((id) =>
    formatDateForChip((document.getElementById(id) as HTMLInputElement | null)?.value),
  );
  const container = document.getElementById(containerId);
  if (!container) return;
  // Removes the old chip directly, because `removeFilterChip` would also call `onFilterRemove`
  // although the date has only changed.
  findChip(container, 'date')?.remove();
  if (!from && !to) return;
  const label = from ? `С ${from}${to ? ` по ${to}` : ''}` : `По ${to}`;
  // The cross only calls the page's function. The chip stays until this function runs again or
  // other code removes it.
  appendChip(container, label, 'date', () => callPageFunction(clearCallback));
}

/** "2026-03-08 14:30" becomes "08.03.2026, 14:30". */
export function formatDateForChip(text?: string | null): string {
  if (!text) return '';
  // A date without a time gets midnight: "2026-03-08" becomes "08.03.2026, 00:00".
  const [date = '', time] = text.split(' ');
  return `${date.split('-').reverse().join('.')}, ${time || '00:00'}`;
}
