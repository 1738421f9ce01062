/** The third step: the supplier's goods as tiles. */
import { makeElement } from '../../../lib/elements.ts';
import { findById, isVisible, setShown, setText } from '../../lib/dom.ts';
import { setFieldText } from '../../lib/fields.ts';
import { isWeightUnit } from '../../lib/format.ts';
import { createLatestTracker } from '../../lib/latest-tracker.ts';
import { roundToThousandths } from '../../lib/line.ts';
import { barcodeFromMarkCode } from '../../lib/mark-code.ts';
import { showReason } from '../../lib/show-reason.ts';
import { icon, makeButton, showAreaNote } from '../../lib/small-elements.ts';
import { listOpenWindows } from '../../lib/windows.ts';
import { _renderCart } from './cart.ts';
import { askQuantity } from './quantity-window.ts';
import { askSupplyServer, replyErrorText } from './server-requests.ts';
import { type SupplierProduct, state } from './state.ts';
import { formatTengeAndTiyn } from './texts.ts';
import { drawWizardFrame } from './wizard-frame.ts';

const GOODS_AREA = 'csrProductsGrid';
const SEARCH_FIELD = 'csrProductSearch';

/**
 * Shared by loading and clearing, so that either of them makes an older load outdated.
 */
const nextGoodsLoad = createLatestTracker();

/** Also ignores goods that are still being loaded, because they belong to the old supplier. */
export function clearGoodsAndCart(): void {
  nextGoodsLoad();
  // The cart must become a new Map and not just be emptied: csrSubmitRequest compares it with the
  // map it has sent to notice that another request has begun.
  Object.assign(state, { supplierProducts: [], productSearchTerm: '', cart: new Map() });
  setFieldText(SEARCH_FIELD, '');
  _renderProductsGrid();
}

/**
 * Loads the goods of the selected supplier and leaves the cart alone, so lines that are already in
 * it show up as active tiles.
 */
export async function _loadSupplierProducts(): Promise<void> {
  const isLatest = nextGoodsLoad();
  showAreaNote(GOODS_AREA, 'Загрузка...');
  setShown('csrProductsEmpty', false);
  const path = `/api/pos/supplier-products/${state.selectedSupplier?.id}`;
  const reply = await askSupplyServer<{ products: SupplierProduct[] }>('load supplier products', path);
  // The supplier may have changed during the wait. An outdated answer is dropped whether it
  // brought goods or an error.
  if (!isLatest()) return;
  if (reply.ok) {
    state.supplierProducts = reply.answer.products ?? [];
    _renderProductsGrid();
  } else
    showGoodsTiles(
      [],
      replyErrorText(reply, 'Не удалось загрузить товары', 'Ошибка сети при загрузке товаров'),
    );
}

export function csrFilterProducts(text: string): void {
  // The search compares with the barcode, so a mark code is first reduced to the barcode in it.
  // The term is stored in lower case because the grid compares in lower case.
  state.productSearchTerm = barcodeFromMarkCode(text).toLowerCase();
  _renderProductsGrid();
}

/** Gets the scans that no text field takes. They must not add goods to the receipt behind the window. */
export function filterGoodsByScan(code: string, finished: boolean): void {
  const field = findById<HTMLInputElement>(SEARCH_FIELD)!;
  // The scan is used only when the request window is the top one and its search field is visible.
  // Elsewhere it changes nothing, and a finished code of 5 or more characters brings up a hint.
  if (listOpenWindows().at(-1)?.id !== 'supplyRequestModal' || !isVisible(field)) {
    // A shorter text can be a quantity that the cashier has typed.
    if (finished && code.length > 4) showReason('Товары для заявки сканируйте на шаге «Товары»');
    return;
  }
  // Text without Enter is a typed word, which the cashier can continue in the field. A scanned code is
  // replaced by the next scan.
  if (!finished) field.focus();
  setFieldText(SEARCH_FIELD, code);
  csrFilterProducts(code);
}

/**
 * Draws the tiles, the cart and the frame together, so a change of the cart that ends here needs
 * no other drawing call.
 */
export function _renderProductsGrid(): void {
  const { supplierProducts: all, productSearchTerm: term } = state;
  // An empty term is part of every text, so without a search all named goods are found. Goods
  // without a barcode can still be found by name.
  const found = all.filter(({ name, barcode }) =>
    [name, barcode].some((text) => text?.toLowerCase().includes(term)),
  );
  const noGoodsText = 'У этого поставщика ещё не было приёмок — нет товаров для выбора';
  // The note tells an unsuccessful search from a supplier without any goods. It is visible only
  // when there are no tiles.
  showGoodsTiles(found.map(goodsTile), all.length ? 'Ничего не найдено' : noGoodsText);
  _renderCart();
  drawWizardFrame();
}

function showGoodsTiles(tiles: HTMLElement[], whyNone: string): void {
  findById(GOODS_AREA)?.replaceChildren(...tiles);
  setText('csrProductsEmpty', whyNone);
  setShown('csrProductsEmpty', tiles.length === 0);
}

/**
 * The large button adds the goods. Goods that are in the cart get a second button, which shows the
 * quantity and reduces it.
 */
function goodsTile({ id, name, purchase_price }: SupplierProduct): HTMLElement {
  const line = state.cart.get(id);
  const addButton = makeButton(
    `goods-tile${line ? ' active' : ''}`,
    () => csrTileTap(id),
    makeElement('span', { className: 'goods-tile-name' }, name),
    makeElement('b', {}, formatTengeAndTiyn(purchase_price)),
  );
  const removeButtons = line
    ? [makeButton('csr-tile-badge', () => csrTileDecrement(id), icon('minus'), `×${line.qty}`)]
    : [];
  if (removeButtons[0]) removeButtons[0].title = 'Уменьшить';
  return makeElement('div', { className: 'csr-tile' }, addButton, ...removeButtons);
}

/**
 * Knows only the goods loaded for the current supplier.
 */
const findSupplierProduct = (id: number) => state.supplierProducts.find((product) => product.id === id);

export function csrTileTap(id: number): void {
  changeQuantityOrAskWeight(id, 1);
}

export function csrTileDecrement(id: number): void {
  // Without this check, the minus for weighed goods that are not in the cart would open the
  // quantity window.
  if (state.cart.has(id)) changeQuantityOrAskWeight(id, -1);
}

/**
 * Weighed goods ignore the step and ask for the quantity. For other goods 2 and a step of 1 give
 * 3, while 1 and a step of -1 give 0, which removes the line.
 */
function changeQuantityOrAskWeight(id: number, step: number): void {
  const product = findSupplierProduct(id);
  if (!product) return;
  if (isWeightUnit(product.unit)) csrOpenQtyModal(id);
  else setCartQuantity(product, roundToThousandths((state.cart.get(id)?.qty ?? 0) + step));
}

export function csrOpenQtyModal(id: number): void {
  const product = findSupplierProduct(id);
  // Passes the present quantity, or undefined for goods not yet in the cart. The cart changes only
  // when the window calls back with a quantity.
  if (product) askQuantity(product, state.cart.get(id)?.qty, (qty) => setCartQuantity(product, qty));
}

/** Without a quantity above 0, the line is removed. */
function setCartQuantity(product: SupplierProduct, qty: number): void {
  // The entry is replaced as a whole below, so the exchange mark has to be carried over. A new
  // line starts as ordered goods.
  const isExchange = state.cart.get(product.id)?.isExchange ?? false;
  // Setting an id that the map already holds keeps its place, so the line doesn't move when its
  // quantity changes.
  if (qty > 0) state.cart.set(product.id, { product, qty, isExchange });
  else state.cart.delete(product.id);
  _renderProductsGrid();
}

/**
 * Works by id alone, so it also removes a line whose product is not among the loaded goods.
 */
export function csrRemoveFromCart(id: number): void {
  state.cart.delete(id);
  _renderProductsGrid();
}
