/** Lets the cashier choose goods by category. The whole catalogue would be too long for one list. */
import type { Product } from '../../../../../records/product.ts';
import { makeElement } from '../../../../lib/elements.ts';
import { countWithNoun } from '../../../../lib/plural.ts';
import { findById, setShown, setText } from '../../../lib/dom.ts';
import { createLatestTracker } from '../../../lib/latest-tracker.ts';
import { askServer } from '../../../lib/server.ts';
import { icon, makeButton, markActive, showAreaNote } from '../../../lib/small-elements.ts';
import { ANSWER_TIMEOUT_MS, askDeliveryServer } from '../order.ts';
import { _clearProductSearch } from './goods.ts';
import { showProductTiles } from './product-tiles.ts';

interface Category {
  id: number;
  name: string;
  count?: number;
  color?: string;
  icon?: string;
}

const CHIPS_AREA = 'deliveryCats';
const PRODUCTS_AREA = 'deliveryProductsGrid';
const FAILED_TEXT = 'Ошибка загрузки';

/**
 * Decides which of the two requests for products a chosen category leads to.
 */
let _deliveryProductSource: 'all' | 'quick' = 'all';
let categories: Category[] = [];
/**
 * Categories and products load independently, so each has its own tracker. Choosing a category
 * must not discard categories that are still loading.
 */
const nextCategoriesLoad = createLatestTracker();
const nextProductsLoad = createLatestTracker();

/**
 * One address serves both lists: "page=1" asks for the categories, "category_id=7" for the
 * products of one. The type in the answer tells which of them came.
 */
const requestQuickProducts = <Item>(query: string, signal?: AbortSignal) =>
  askServer<{ type: string; items: Item[] }>(`/api/pos/quick-products?${query}`, {
    timeoutMs: ANSWER_TIMEOUT_MS,
    signal,
  });
const categoryLabel = (category: Category) =>
  category.icon ? `${category.icon} ${category.name}` : category.name;

export function setDeliveryProductSource(source: 'all' | 'quick'): Promise<void> {
  _deliveryProductSource = source;
  // Otherwise the found products would cover the categories.
  _clearProductSearch();
  markActive('.dlv-source-tab', ({ id }) => id === (source === 'quick' ? 'dlvSourceQuick' : 'dlvSourceAll'));
  // Remove the old categories now, because the two sources use the same ids for different categories.
  showAreaNote(CHIPS_AREA, 'Загрузка...');
  // Without an id this shows the placeholder, and it makes a product load of the old source
  // outdated.
  selectDeliveryCategory();
  return source === 'quick' ? loadDeliveryQuickCategories() : loadDeliveryCategories();
}

export async function loadDeliveryCategories(): Promise<void> {
  const isLatest = nextCategoriesLoad();
  const { answer, failure } = await askDeliveryServer<{ categories: Category[] }>('categories');
  // The source may have been switched during the request. These categories would then replace
  // those of the other source.
  if (!isLatest()) return;
  if (failure) showAreaNote(CHIPS_AREA, FAILED_TEXT, true);
  else if (!answer.success) showAreaNote(CHIPS_AREA, 'Не удалось загрузить категории');
  // Category 0 contains the whole catalogue, which would be too long for one list.
  else showCategoryChips((answer.categories ?? []).filter(({ id }) => id !== 0));
}

async function loadDeliveryQuickCategories(): Promise<void> {
  const isLatest = nextCategoriesLoad();
  const { answer, failure } = await requestQuickProducts<Category>('page=1');
  if (!isLatest()) return;
  if (failure) showAreaNote(CHIPS_AREA, FAILED_TEXT, true);
  else if (answer.type !== 'categories') showAreaNote(CHIPS_AREA, 'Нет быстрых категорий');
  else if (answer.items?.length) showCategoryChips(answer.items);
  else {
    // With no category to choose, the placeholder's usual request to pick one above would mislead,
    // so the products area gets another message too.
    showAreaNote(CHIPS_AREA, 'Нет быстрых категорий. Настройте на странице «/products/quick»');
    showPlaceholder('Нет быстрых категорий');
  }
}

function showCategoryChips(loaded: Category[]): void {
  // Kept because selectDeliveryCategory finds the label of the chosen category here by its id.
  categories = loaded;
  findById(CHIPS_AREA)?.replaceChildren(
    ...loaded.map((category) => {
      const count = makeElement('small', {}, String(category.count ?? ''));
      const chip = makeButton(
        'delivery-cat-tab',
        () => selectDeliveryCategory(category.id),
        categoryLabel(category),
        count,
      );
      // Stored as text. It is turned back into a number when the chosen chip is marked.
      chip.dataset.category = String(category.id);
      chip.style.borderLeftColor = category.color ?? '';
      return chip;
    }),
  );
}

function showPlaceholder(message = 'Выберите категорию выше'): void {
  const hint = makeElement('small', {}, 'или введите название/штрихкод в поиск');
  findById(PRODUCTS_AREA)?.replaceChildren(
    makeElement('p', { className: 'area-note' }, icon('folder-open'), message, hint),
  );
}

/**
 * Shows the products of one loaded category. No id, or an id that isn't among the loaded
 * categories, leads back to the placeholder.
 */
export async function selectDeliveryCategory(id?: number | null): Promise<void> {
  // Taken before the early return, so that going back to the placeholder also outdates a running
  // load. Its products would otherwise appear over the placeholder.
  const isLatest = nextProductsLoad();
  const category = categories.find((known) => known.id === id);
  markActive('.delivery-cat-tab', (chip) => Number(chip.dataset.category) === id);
  setShown('dlvCatBreadcrumb', Boolean(category));
  // Resets the count of the previous category, and stays if the new one is empty or fails to load.
  setText('dlvProductsTotal', '—');
  if (!category) return showPlaceholder();
  setText('dlvCatCurrentName', categoryLabel(category));
  showAreaNote(PRODUCTS_AREA, 'Загрузка...');

  const isQuick = _deliveryProductSource === 'quick';
  // Both functions return null for a failure and an empty list for a category without products.
  // The messages below depend on that difference.
  const products = await (isQuick ? fetchQuickProducts : fetchCatalogueProducts)(
    category.id,
    isLatest.signal,
  );
  // If another category was chosen meanwhile, its own load fills the area.
  if (!isLatest()) return;
  if (!products) showAreaNote(PRODUCTS_AREA, FAILED_TEXT, true);
  else if (products.length) {
    showProductTiles(PRODUCTS_AREA, products);
    setText('dlvProductsTotal', countWithNoun(products.length, 'товар', 'товара', 'товаров'));
  } else
    showAreaNote(PRODUCTS_AREA, isQuick ? 'В этой быстрой категории нет товаров' : 'Нет товаров в категории');
}

/**
 * Asks for up to 300 products. The count on the screen is that of the products received, not of
 * the whole category.
 */
async function fetchCatalogueProducts(id: number, signal: AbortSignal): Promise<Product[] | null> {
  const { answer, failure } = await askDeliveryServer<{ items: Product[] }>(
    `products?category_id=${id}&limit=300`,
    { signal },
  );
  return failure ? null : (answer.items ?? []);
}

async function fetchQuickProducts(id: number, signal: AbortSignal): Promise<Product[] | null> {
  const { answer } = await requestQuickProducts<Product>(`category_id=${id}`, signal);
  // Only the type is checked here: an answer of any other type, such as a list of categories, is
  // treated as a failed load.
  return answer.type === 'products' ? (answer.items ?? []) : null;
}
