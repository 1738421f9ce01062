/** Opens the wizard, either empty or with a draft. */
import { createLatestTracker } from '../../lib/latest-tracker.ts';
import { setRequestDate } from './date-step.ts';
import { _loadSupplierProducts, _renderProductsGrid, clearGoodsAndCart } from './goods.ts';
import { askSupplyServer, REQUESTS_PATH, showReplyError } from './server-requests.ts';
import {
  createEmptyRequest,
  missingTextForStep,
  type SupplierProduct,
  type SupplierSuggestion,
  state,
} from './state.ts';
import { setSupplier } from './supplier-step.ts';
import { showRequestView } from './wizard-frame.ts';

interface DraftAnswer {
  id: number;
  date: string | null;
  supplier: SupplierSuggestion | null;
  items: (Omit<SupplierProduct, 'id' | 'name'> & {
    product_id: number;
    product_name: string;
    quantity: number;
  })[];
}

/** Ignores the server's answers for a supply request after the cashier has opened another one. */
const nextRequest = createLatestTracker();

/**
 * Empties the wizard for another supply request. The returned function tells later whether the wizard still
 * shows this one.
 */
export function _resetWizardState(): () => boolean {
  Object.assign(state, createEmptyRequest());
  setRequestDate('');
  setSupplier(null);
  clearGoodsAndCart();
  return nextRequest();
}

export function csrStartNewDraft(): void {
  _resetWizardState();
  showRequestView('wizard');
}

export async function csrEditDraft(id: number): Promise<void> {
  const isWanted = nextRequest();
  const reply = await askSupplyServer<DraftAnswer>('load draft for edit', `${REQUESTS_PATH}/${id}`);
  if (!isWanted()) return;
  if (!reply.ok || reply.answer.success === false) return showReplyError(reply, 'Не удалось загрузить');

  const { date, supplier, items = [] } = reply.answer;
  const isCurrent = _resetWizardState();
  state.editingId = reply.answer.id ?? id;
  setRequestDate(date?.slice(0, 10) ?? '');
  setSupplier(supplier ?? null);
  if (supplier) await _loadSupplierProducts();
  if (!isCurrent()) return;
  for (const item of items) addDraftItem(item);
  if (!missingTextForStep(3)) state.step = 3;
  showRequestView('wizard');
  _renderProductsGrid();
}

/** Adds the product to the supplier's list if it is missing there. Without a tile it could not be changed. */
function addDraftItem({
  product_id: id,
  product_name: name,
  quantity,
  ...rest
}: DraftAnswer['items'][number]): void {
  let product = state.supplierProducts.find((known) => known.id === id);
  if (!product) {
    product = { ...rest, id, name };
    state.supplierProducts.push(product);
  }
  state.cart.set(id, { product, qty: Number(quantity), isExchange: false });
}
