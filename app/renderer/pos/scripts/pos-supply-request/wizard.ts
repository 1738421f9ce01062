/** How the wizard begins: empty, or with a draft. */
import { latestOnly } from '../../lib/latest.ts';
import { setDate } from './date.ts';
import { showView } from './frame.ts';
import { _loadSupplierProducts, _renderProductsGrid, dropGoods } from './goods.ts';
import { ask, complain, REQUESTS } from './server.ts';
import {
  freshRequest,
  missingBefore,
  type SupplierProduct,
  type SupplierSuggestion,
  state,
} from './state.ts';
import { setSupplier } from './supplier.ts';

interface Draft {
  id: number;
  date: string | null;
  supplier: SupplierSuggestion | null;
  items: (Omit<SupplierProduct, 'id' | 'name'> & {
    product_id: number;
    product_name: string;
    quantity: number;
  })[];
}

/** Every beginning drops the answers that an earlier one waits for: they would overwrite what was typed since. */
const begin = latestOnly();

/** The result tells later whether this is still the request in the window. */
export function _resetWizardState(): () => boolean {
  Object.assign(state, freshRequest());
  setDate('');
  setSupplier(null);
  dropGoods();
  return begin();
}

export function csrStartNewDraft(): void {
  _resetWizardState();
  showView('wizard');
}

export async function csrEditDraft(id: number): Promise<void> {
  const isWanted = begin();
  const reply = await ask<Draft>('load draft for edit', `${REQUESTS}/${id}`);
  if (!isWanted()) return;
  if (!reply.ok || reply.answer.success === false) return complain(reply, 'Не удалось загрузить');

  const { date, supplier, items = [] } = reply.answer;
  const isCurrent = _resetWizardState();
  state.editingId = reply.answer.id ?? id;
  setDate(date?.slice(0, 10) ?? '');
  setSupplier(supplier ?? null);
  if (supplier) await _loadSupplierProducts();
  if (!isCurrent()) return;
  for (const item of items) takeItem(item);
  if (!missingBefore(3)) state.step = 3;
  showView('wizard');
  _renderProductsGrid();
}

/** What the supplier's list lacks gets a tile all the same, or it could not be changed. */
function takeItem({ product_id: id, product_name: name, quantity, ...rest }: Draft['items'][number]): void {
  let product = state.supplierProducts.find((known) => known.id === id);
  if (!product) {
    product = { ...rest, id, name };
    state.supplierProducts.push(product);
  }
  state.cart.set(id, { product, qty: Number(quantity), isExchange: false });
}
