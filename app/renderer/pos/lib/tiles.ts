/** What the windows with tiles share: a tile, a note in place of tiles, a pager. */
import { makeElement } from '../../lib/elements.ts';
import { setEnabled, setShown, setText, withTengeSign } from './dom.ts';
import { makeButton } from './small-elements.ts';

/** Where a list stands; a list without these figures has one page. */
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

/** Too long a name or price goes a size down before it is cut. All are measured first: one layout, not one each. */
export function shrinkLongTileTexts(area: Element): void {
  const tooLong = [...area.querySelectorAll('.tile-name, .tile-price')].filter(
    (part) => part.scrollWidth > part.clientWidth || part.scrollHeight > 1.15 * part.clientHeight,
  );
  for (const part of tooLong) part.classList.add('long');
}

/** The pager `id` has the keys `{id}Prev` and `{id}Next` around `{id}Info`. */
export function drawPager(id: string, { page = 1, pages = 1 }: Paging): void {
  setShown(id, pages > 1);
  setText(`${id}Info`, `${page} / ${pages}`);
  setEnabled(`${id}Prev`, page > 1, 'Это первая страница');
  setEnabled(`${id}Next`, page < pages, 'Это последняя страница');
}
