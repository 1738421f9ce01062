/** Goods without typing. A catalogue is too long for one grid, so products come only with their category. */
import type { Product } from '../../../../../records/product.ts';
import { make } from '../../../../lib/elements.ts';
import { counted } from '../../../../lib/plural.ts';
import { find, setShown, setText } from '../../../lib/dom.ts';
import { latestOnly } from '../../../lib/latest.ts';
import { icon, key, markActive, sayIn } from '../../../lib/parts.ts';
import { askServer } from '../../../lib/server.ts';
import { askDelivery, WAIT_MS } from '../order.ts';
import { _clearProductSearch } from './goods.ts';
import { showTiles } from './tiles.ts';

interface Category {
  id: number;
  name: string;
  count?: number;
  color?: string;
  icon?: string;
}

const CHIPS = 'deliveryCats';
const GRID = 'deliveryProductsGrid';
const FAILED = 'Ошибка загрузки';

let _deliveryProductSource: 'all' | 'quick' = 'all';
let categories: Category[] = [];
const askCategories = latestOnly();
const askProducts = latestOnly();

const askQuick = <Item>(query: string) =>
  askServer<{ type: string; items: Item[] }>(`/api/pos/quick-products?${query}`, { timeoutMs: WAIT_MS });
const labelOf = (category: Category) => (category.icon ? `${category.icon} ${category.name}` : category.name);

export function setDeliveryProductSource(source: 'all' | 'quick'): Promise<void> {
  _deliveryProductSource = source;
  // What was found would lie over the categories.
  _clearProductSearch();
  markActive('.dlv-source-tab', ({ id }) => id === (source === 'quick' ? 'dlvSourceQuick' : 'dlvSourceAll'));
  // The two sources number their categories apart: a chip of the one must not be asked of the other.
  sayIn(CHIPS, 'Загрузка...');
  selectDeliveryCategory();
  return source === 'quick' ? loadDeliveryQuickCategories() : loadDeliveryCategories();
}

export async function loadDeliveryCategories(): Promise<void> {
  const isLatest = askCategories();
  const { answer, failure } = await askDelivery<{ categories: Category[] }>('categories');
  if (!isLatest()) return;
  if (failure) sayIn(CHIPS, FAILED, true);
  else if (!answer.success) sayIn(CHIPS, 'Не удалось загрузить категории');
  // 0 stands for all products at once.
  else showChips((answer.categories ?? []).filter(({ id }) => id !== 0));
}

async function loadDeliveryQuickCategories(): Promise<void> {
  const isLatest = askCategories();
  const { answer, failure } = await askQuick<Category>('page=1');
  if (!isLatest()) return;
  if (failure) sayIn(CHIPS, FAILED, true);
  else if (answer.type !== 'categories') sayIn(CHIPS, 'Нет быстрых категорий');
  else if (answer.items?.length) showChips(answer.items);
  else {
    sayIn(CHIPS, 'Нет быстрых категорий. Настройте на странице «/products/quick»');
    showPlaceholder('Нет быстрых категорий');
  }
}

function showChips(loaded: Category[]): void {
  categories = loaded;
  find(CHIPS)?.replaceChildren(
    ...loaded.map((category) => {
      const count = make('small', {}, String(category.count ?? ''));
      const chip = key(
        'delivery-cat-tab',
        () => selectDeliveryCategory(category.id),
        labelOf(category),
        count,
      );
      chip.dataset.category = String(category.id);
      chip.style.borderLeftColor = category.color ?? '';
      return chip;
    }),
  );
}

function showPlaceholder(message = 'Выберите категорию выше'): void {
  const hint = make('small', {}, 'или введите название/штрихкод в поиск');
  find(GRID)?.replaceChildren(make('p', { className: 'area-note' }, icon('folder-open'), message, hint));
}

export async function selectDeliveryCategory(id?: number | null): Promise<void> {
  const isLatest = askProducts();
  const category = categories.find((known) => known.id === id);
  markActive('.delivery-cat-tab', (chip) => Number(chip.dataset.category) === id);
  setShown('dlvCatBreadcrumb', Boolean(category));
  setText('dlvProductsTotal', '—');
  if (!category) return showPlaceholder();
  setText('dlvCatCurrentName', labelOf(category));
  sayIn(GRID, 'Загрузка...');

  const isQuick = _deliveryProductSource === 'quick';
  const products = await (isQuick ? quickProducts(category.id) : catalogueProducts(category.id));
  if (!isLatest()) return;
  if (!products) sayIn(GRID, FAILED, true);
  else if (products.length) {
    showTiles(GRID, products);
    setText('dlvProductsTotal', counted(products.length, 'товар', 'товара', 'товаров'));
  } else sayIn(GRID, isQuick ? 'В этой быстрой категории нет товаров' : 'Нет товаров в категории');
}

async function catalogueProducts(id: number): Promise<Product[] | null> {
  const { answer, failure } = await askDelivery<{ items: Product[] }>(`products?category_id=${id}&limit=300`);
  return failure ? null : (answer.items ?? []);
}

async function quickProducts(id: number): Promise<Product[] | null> {
  const { answer } = await askQuick<Product>(`category_id=${id}`);
  return answer.type === 'products' ? (answer.items ?? []) : null;
}
