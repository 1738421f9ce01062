/** The third step: the supplier's goods as tiles. */
import { make } from '../../../lib/elements.ts';
import { find, isVisible, setShown, setText } from '../../lib/dom.ts';
import { setFieldText } from '../../lib/fields.ts';
import { isWeightUnit } from '../../lib/format.ts';
import { latestOnly } from '../../lib/latest.ts';
import { thousandths } from '../../lib/line.ts';
import { barcodeOfPack } from '../../lib/mark-code.ts';
import { icon, key, sayIn } from '../../lib/parts.ts';
import { sayWhy } from '../../lib/say-why.ts';
import { openWindows } from '../../lib/windows.ts';
import { _renderCart } from './cart.ts';
import { drawFrame } from './frame.ts';
import { askQuantity } from './quantity.ts';
import { ask, reasonOf } from './server.ts';
import { type SupplierProduct, state } from './state.ts';
import { money } from './texts.ts';

const GRID = 'csrProductsGrid';
const FIELD = 'csrProductSearch';

const askGoods = latestOnly();

/** With the answer that is under way: it would put one supplier's goods into another's request. */
export function dropGoods(): void {
  askGoods();
  Object.assign(state, { supplierProducts: [], productSearchTerm: '', cart: new Map() });
  setFieldText(FIELD, '');
  _renderProductsGrid();
}

export async function _loadSupplierProducts(): Promise<void> {
  const isLatest = askGoods();
  sayIn(GRID, 'Загрузка...');
  setShown('csrProductsEmpty', false);
  const path = `/api/pos/supplier-products/${state.selectedSupplier?.id}`;
  const reply = await ask<{ products: SupplierProduct[] }>('load supplier products', path);
  if (!isLatest()) return;
  if (reply.ok) {
    state.supplierProducts = reply.answer.products ?? [];
    _renderProductsGrid();
  } else showTiles([], reasonOf(reply, 'Не удалось загрузить товары', 'Ошибка сети при загрузке товаров'));
}

export function csrFilterProducts(text: string): void {
  state.productSearchTerm = barcodeOfPack(text).toLowerCase();
  _renderProductsGrid();
}

/** From the cable, and from the keyboard when the search has no cursor: nothing is sold behind the request. */
export function findScannedGoods(code: string, finished: boolean): void {
  const field = find<HTMLInputElement>(FIELD)!;
  if (openWindows().at(-1)?.id !== 'supplyRequestModal' || !isVisible(field)) {
    // A hand types no more digits into a quantity.
    if (finished && code.length > 4) sayWhy('Товары для заявки сканируйте на шаге «Товары»');
    return;
  }
  // The next letter joins a begun word. A whole code is replaced by the next one.
  if (!finished) field.focus();
  setFieldText(FIELD, code);
  csrFilterProducts(code);
}

export function _renderProductsGrid(): void {
  const { supplierProducts: all, productSearchTerm: term } = state;
  const found = all.filter(({ name, barcode }) =>
    [name, barcode].some((text) => text?.toLowerCase().includes(term)),
  );
  const none = 'У этого поставщика ещё не было приёмок — нет товаров для выбора';
  showTiles(found.map(tile), all.length ? 'Ничего не найдено' : none);
  _renderCart();
  drawFrame();
}

function showTiles(tiles: HTMLElement[], whyNone: string): void {
  find(GRID)?.replaceChildren(...tiles);
  setText('csrProductsEmpty', whyNone);
  setShown('csrProductsEmpty', tiles.length === 0);
}

function tile({ id, name, purchase_price }: SupplierProduct): HTMLElement {
  const line = state.cart.get(id);
  const more = key(
    `goods-tile${line ? ' active' : ''}`,
    () => csrTileTap(id),
    make('span', { className: 'goods-tile-name' }, name),
    make('b', {}, money(purchase_price)),
  );
  const less = line ? [key('csr-tile-badge', () => csrTileDecrement(id), icon('minus'), `×${line.qty}`)] : [];
  if (less[0]) less[0].title = 'Уменьшить';
  return make('div', { className: 'csr-tile' }, more, ...less);
}

const productOf = (id: number) => state.supplierProducts.find((product) => product.id === id);

export function csrTileTap(id: number): void {
  stepQuantity(id, 1);
}

export function csrTileDecrement(id: number): void {
  if (state.cart.has(id)) stepQuantity(id, -1);
}

function stepQuantity(id: number, step: number): void {
  const product = productOf(id);
  if (!product) return;
  if (isWeightUnit(product.unit)) csrOpenQtyModal(id);
  else setQuantity(product, thousandths((state.cart.get(id)?.qty ?? 0) + step));
}

export function csrOpenQtyModal(id: number): void {
  const product = productOf(id);
  if (product) askQuantity(product, state.cart.get(id)?.qty, (qty) => setQuantity(product, qty));
}

/** Anything but a quantity above 0 takes the line out. */
function setQuantity(product: SupplierProduct, qty: number): void {
  const isExchange = state.cart.get(product.id)?.isExchange ?? false;
  if (qty > 0) state.cart.set(product.id, { product, qty, isExchange });
  else state.cart.delete(product.id);
  _renderProductsGrid();
}

export function csrRemoveFromCart(id: number): void {
  state.cart.delete(id);
  _renderProductsGrid();
}
