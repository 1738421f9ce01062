import type { Product, QuickCategory } from '../../../../records/product.ts';
import { byId, makeElement } from '../../../lib/elements.ts';
import { formatNumber } from '../../lib/format.ts';
import { drawPager, makeTile, shrinkLongTileTexts, tileName, tileNote, tilePrice } from '../../lib/tiles.ts';
import { isSecondTouch } from '../pos-keys/index.ts';
import { toggleQuickProduct, updateQuickSelectedCount } from './selection.ts';
import type { QuickPage } from './source.ts';

export type QuickGroup = Pick<QuickCategory, 'id' | 'name'>;
type OpenGroup = (id: number, name: string) => void;

/** The first group with a visible tab. It changes only if necessary, so that tabs stay under the finger. */
let firstTabIndex = 0;

export function drawPage(page: QuickPage, open: OpenGroup): void {
  if ('note' in page) drawNote(...page.note);
  else {
    const tiles =
      'groups' in page ? page.groups.map((group) => groupTile(group, open)) : page.products.map(productTile);
    byId('quickTiles').replaceChildren(makeElement('div', { className: 'quick-page' }, ...tiles));
  }
  drawPager('quickPager', page);
  updateQuickSelectedCount();
  fitPage();
}

export function drawNote(...lines: string[]): void {
  byId('quickTiles').replaceChildren(tileNote(...lines));
}

function groupTile({ id, name, color, icon }: QuickCategory, open: OpenGroup): HTMLElement {
  // Remove the character that asks for a coloured symbol. Otherwise the browser would not use our own font.
  const sign = makeElement(
    'span',
    { className: 'quick-sign' },
    String(icon || '📦').replaceAll('\ufe0f', ''),
  );
  sign.style.backgroundColor = color ?? '';
  return makeTile('quick-group', () => open(id, name), sign, tileName(name));
}

function productTile(product: Product): HTMLElement {
  const mark = makeElement('span', { className: 'quick-mark' });
  mark.dataset.product = String(product.id);
  const price = tilePrice(formatNumber(product.price));
  // A double touch would undo the choice, or choose the product that replaces the touched group.
  const choose = (click: MouseEvent) => isSecondTouch(click) || toggleQuickProduct(product);
  return makeTile('quick-product', choose, tileName(product.name), price, mark);
}

/**
 * The tab of the open group is also the window's title. The other tabs open their groups directly, without
 * the way back through the list of groups.
 */
export function drawTabs(groups: QuickGroup[], current: QuickGroup | null, open: OpenGroup): void {
  const title = makeElement(
    'h2',
    { className: 'tab active', id: 'quickTitle' },
    current?.name ?? 'Быстрые товары',
  );
  const tab = ({ id, name }: QuickGroup) =>
    makeElement(
      'button',
      { type: 'button', className: 'tab', tabIndex: -1, onclick: () => open(id, name) },
      name,
    );
  const isListed = groups.some(({ id }) => id === current?.id);
  const tabs = isListed ? groups.map((group) => (group.id === current?.id ? title : tab(group))) : [title];
  firstTabIndex = Math.min(firstTabIndex, tabs.indexOf(title));
  byId('quickTabs').replaceChildren(...tabs.slice(firstTabIndex));
  fitTabs();
}

/** Fits texts and tabs into their space. The window must be visible, because a hidden one has no size. */
export function fitPage(): void {
  shrinkLongTileTexts(byId('quickTiles'));
  fitTabs();
}

/** Tabs that don't fit go to a hidden second row. Remove the first tabs until the open one is visible. */
function fitTabs(): void {
  const tabs = byId('quickTabs');
  const title = byId('quickTitle');
  while (title.previousElementSibling && title.offsetTop >= tabs.offsetTop + tabs.offsetHeight) {
    tabs.firstElementChild?.remove();
    firstTabIndex += 1;
  }
}
