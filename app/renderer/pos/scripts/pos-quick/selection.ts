/** The products chosen since the window opened, on all its pages, and how the window shows this choice. */
import type { Product } from '../../../../records/product.ts';
import { byId, makeElement } from '../../../lib/elements.ts';
import { setText } from '../../lib/dom.ts';

const TAG_LENGTH = 22;

/** In the order of the touches. The products come onto the receipt in this order, but bundles come last. */
let quickSelectedProducts: Product[] = [];

/** Returns the chosen products and empties the choice. */
export function takeSelection(): Product[] {
  const chosen = quickSelectedProducts;
  quickSelectedProducts = [];
  updateQuickSelectedCount();
  return chosen;
}

export function toggleQuickProduct(product: Product): void {
  const at = selectionIndexOf(product.id);
  if (at < 0) quickSelectedProducts.push(product);
  else quickSelectedProducts.splice(at, 1);
  updateQuickSelectedCount();
}

function selectionIndexOf(id: unknown): number {
  return quickSelectedProducts.findIndex((product) => String(product.id) === String(id));
}

export function updateQuickSelectedCount(): void {
  const count = quickSelectedProducts.length;
  setText('quickSelectedCount', count > 0 ? `Выбрано: ${count}` : '');
  setText('quickApplyBtn', count > 0 ? `Добавить (${count})` : 'ОК');
  byId('quickApplyBtn').classList.toggle('btn-main', count > 0);

  for (const mark of byId('quickTiles').querySelectorAll<HTMLElement>('.quick-mark')) {
    const number = selectionIndexOf(mark.dataset.product) + 1;
    mark.textContent = number > 0 ? String(number) : '';
    mark.parentElement?.classList.toggle('chosen', number > 0);
  }

  const tray = byId('quickTray');
  if (count > 0) tray.replaceChildren(...quickSelectedProducts.map(productTag));
  else tray.textContent = 'Нажмите на товар, чтобы выбрать. Повторное нажатие — снять.';
  if (count > 0) tray.scrollTop = tray.scrollHeight;
}

function productTag({ name }: Product, at: number): HTMLElement {
  const number = makeElement('span', { className: 'count' }, String(at + 1));
  return makeElement(
    'span',
    { className: 'quick-tag' },
    number,
    [...(name ?? '')].slice(0, TAG_LENGTH).join(''),
  );
}
