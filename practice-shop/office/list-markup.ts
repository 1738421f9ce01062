/**
 * What the pages with lists share: the search field, the filters, and the buttons for the next and the
 * previous page.
 */
import type { DatabaseSync, SQLInputValue } from 'node:sqlite';
import { escapeHtml } from '../http.ts';

/**
 * The first size is the default, and any `per_page` that is not in this list falls back to it.
 */
const PAGE_SIZES = [25, 50, 100];

/**
 * The commas of the en-US format become spaces, while the decimal point stays: 1234.5 gives 1
 * 234.5.
 */
export const formatNumber = (value: unknown) => Number(value).toLocaleString('en-US').replaceAll(',', ' ');
/**
 * Money is shown in whole tenge, so 1234.5 becomes 1 235. Only the display is rounded.
 */
export const moneyMarkup = (amount: unknown) =>
  `${formatNumber(Math.round(Number(amount)))} <span class="tenge">₸</span>`;

/**
 * `from` is pasted into the SQL as it is, so callers must build it from SQL of their own and pass
 * outside data in `values`, in the order of the placeholders.
 */
export function countRows(db: DatabaseSync, from: string, ...values: SQLInputValue[]): number {
  return Number(db.prepare(`SELECT count(*) AS count FROM ${from}`).get(...values)!.count);
}

export function searchBar(query: URLSearchParams, placeholder: string): string {
  return `<div class="search">
  <span class="icon icon-search"></span>
  <input class="field search-input" value="${escapeHtml(query.get('search'))}" placeholder="${placeholder}"
    aria-label="Поиск" autocomplete="off" autofocus>
  <button class="search-clear-btn${query.get('search') ? '' : ' hidden'}" type="button" aria-label="Очистить"><span class="icon icon-x"></span></button>
</div>
<div id="filter-chips"></div>`;
}

/**
 * Both sides are compared as text, so the numeric id 3 matches the 3 from the address. If nothing
 * matches, no option is marked and the browser shows the first one.
 */
export function optionTags(choices: (readonly [unknown, unknown])[], chosen?: unknown): string {
  return choices
    .map(
      ([value, label]) =>
        `<option value="${escapeHtml(value)}"${String(value) === String(chosen) ? ' selected' : ''}>${escapeHtml(label)}</option>`,
    )
    .join('');
}

/** A select box that filters the list. The chosen filter is also shown as a chip. */
export function filterSelect(
  query: URLSearchParams,
  name: string,
  label: string,
  choices: (readonly [unknown, unknown])[],
): string {
  // The choice with the empty value comes first, so it is what the box shows while the address has
  // no such filter.
  return `<label><span class="label">${label}</span>
<select class="field" data-filter="${name}">${optionTags([['', 'Все'], ...choices], query.get(name))}</select></label>`;
}

/** Returns the SQL of the requested page, or of the nearest page that exists, and the footer of the list. */
export function pageLimitAndFooter(query: URLSearchParams, total: number): { limit: string; foot: string } {
  // With 60 rows, `per_page` 25 and `page` 9, there are 3 pages, so page 3 is used: 50 rows are
  // skipped and the footer says 51–60 of 60. A page that is not a number counts as 1. Show the
  // footer only when `total` is above 0, because for an empty list it would say 1–0 of 0.
  const size = PAGE_SIZES.find((known) => known === Number(query.get('per_page'))) ?? PAGE_SIZES[0]!;
  const pages = Math.max(1, Math.ceil(total / size));
  const page = Math.min(pages, Math.max(1, Math.trunc(Number(query.get('page'))) || 1));
  const skipped = (page - 1) * size;
  // A button that leads before the first or past the last page is disabled.
  const pageButton = (to: number, icon: string, label: string) =>
    `<button class="btn" type="button" data-page="${to}" aria-label="${label}"${to < 1 || to > pages ? ' disabled' : ''}><span class="icon icon-chevron-${icon}"></span></button>`;
  const foot = `<footer class="list-foot">
  <span id="list-range">${formatNumber(skipped + 1)}–${formatNumber(Math.min(total, skipped + size))} из ${formatNumber(total)}</span>
  <select class="field" aria-label="Строк на странице" onchange="changePageSize(this.value)">${optionTags(
    PAGE_SIZES.map((one) => [one, `по ${one}`]),
    size,
  )}</select>
  ${pageButton(page - 1, 'left', 'Назад')}${pageButton(page + 1, 'right', 'Вперёд')}
</footer>`;
  return { limit: `LIMIT ${size} OFFSET ${skipped}`, foot };
}

export const emptyNote = (text: string) => `<p class="nothing">${text}</p>`;
