/** What the windows with tiles share: a tile, a note in place of tiles, a pager. */
import { makeElement } from '../../lib/elements.ts';
import { setEnabled, setShown, setText, withTengeSign } from './dom.ts';
import { makeButton } from './small-elements.ts';

/** The current page of a list, and the number of its pages. A list without these numbers has one page. */
export interface Paging {
  page?: number;
  pages?: number;
}

export function makeTile(
  className: string,
  onclick: (click: MouseEvent) => void,
  ...content: (Node | string)[]
): HTMLButtonElement {
  return makeButton(`tile ${className}`.trim(), onclick, ...content);
}

export function tileName(name: string): HTMLElement {
  return makeElement('span', { className: 'tile-name' }, name);
}

export function tilePrice(amount: string): HTMLElement {
  return makeElement('span', { className: 'tile-price' }, ...withTengeSign(amount));
}

export function tileNote(...lines: string[]): HTMLElement {
  return makeElement('div', { className: 'tile-note' }, ...lines.map((line) => makeElement('p', {}, line)));
}

/** Makes long names and prices smaller. All are measured first, so the browser needs only one layout. */
export function shrinkLongTileTexts(area: Element): void {
  const tooLong = [...area.querySelectorAll('.tile-name, .tile-price')].filter(
    (part) => part.scrollWidth > part.clientWidth || part.scrollHeight > 1.15 * part.clientHeight,
  );
  for (const part of tooLong) part.classList.add('long');
}

/** The pager `id` has the buttons `{id}Prev` and `{id}Next`, and between them the text `{id}Info`. */
export function drawPager(id: string, { page = 1, pages = 1 }: Paging): void {
  setShown(id, pages > 1);
  setText(`${id}Info`, `${page} / ${pages}`);
  setEnabled(`${id}Prev`, page > 1, 'Это первая страница');
  setEnabled(`${id}Next`, page < pages, 'Это последняя страница');
}
