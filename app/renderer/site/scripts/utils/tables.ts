/*
 * Serves tables with checkboxes and pages: ticks the boxes together, collects the values of the
 * ticked ones and changes the number of rows. The selection is stored nowhere else; it is read
 * from the boxes at each call.
 */
import { callPageFunction } from '../../lib/page-function.ts';
import { hasPartialLoader, loadPartial } from './partial-loader.ts';

const findCheckboxes = (selector: string) => [...document.querySelectorAll<HTMLInputElement>(selector)];

export function toggleSelectAll(master: HTMLInputElement, selector: string): void {
  for (const box of findCheckboxes(selector)) box.checked = master.checked;
  // Setting `checked` from a script fires no change event, so the page is told directly.
  callPageFunction('onSelectionChange');
}

export function getSelectedIds(selector: string): string[] {
  return findCheckboxes(selector)
    .filter((box) => box.checked)
    .map((box) => box.value);
}

export function changePageSize(size: number | string, baseUrl?: string): void {
  const address = new URL(baseUrl || location.href);
  address.searchParams.set('per_page', String(size));
  // With another page size, the old page number would point to other rows or to none.
  address.searchParams.set('page', '1');
  const table = document.querySelector('.table-container');
  if (table && hasPartialLoader()) loadPartial(address, table);
  else location.assign(address);
}
