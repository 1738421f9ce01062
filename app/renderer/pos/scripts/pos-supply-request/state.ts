/** The supply request in the window. It is cleared when the window opens again, not when it closes. */
import { amountOrZero } from '../../lib/amounts.ts';
import { localDay } from '../../lib/format.ts';

export interface SupplierSuggestion {
  id: number;
  name: string;
  last_supply_at?: string | null;
}

/** Something that the supplier has delivered before. */
export interface SupplierProduct {
  id: number;
  name: string;
  barcode?: string | null;
  unit?: string | null;
  purchase_price?: number | string | null;
}

export interface SupplyCartEntry {
  product: SupplierProduct;
  qty: number;
  /** True for goods that go back to the supplier. They are on the document, but not sent to the server. */
  isExchange: boolean;
}

export type WizardStep = 1 | 2 | 3;
export type DateMode = 'today' | 'tomorrow' | 'custom';

export interface SupplyWizardState {
  step: WizardStep;
  selectedDate: DateMode | null;
  customDateStr: string;
  allSuppliers: SupplierSuggestion[];
  selectedSupplier: SupplierSuggestion | null;
  supplierProducts: SupplierProduct[];
  productSearchTerm: string;
  cart: Map<number, SupplyCartEntry>;
  /** The draft that is being changed; null for a new request. */
  editingId: number | null;
}

export const createEmptyRequest = (): Omit<SupplyWizardState, 'allSuppliers'> => ({
  step: 1,
  selectedDate: null,
  customDateStr: '',
  selectedSupplier: null,
  supplierProducts: [],
  productSearchTerm: '',
  cart: new Map(),
  editingId: null,
});

export const state: SupplyWizardState = { ...createEmptyRequest(), allSuppliers: [] };

const cartLines = () => [...state.cart.values()].sort((a, b) => a.product.id - b.product.id);
export const orderLines = () => cartLines().filter((line) => !line.isExchange);
export const exchangeLines = () => cartLines().filter((line) => line.isExchange);

export const lineAmount = ({ product, qty }: SupplyCartEntry) => amountOrZero(product.purchase_price) * qty;
export const orderTotal = () => orderLines().reduce((sum, line) => sum + lineAmount(line), 0);

export const _todayLocalISO = () => localDay(new Date());

export function _tomorrowLocalISO(): string {
  const day = new Date();
  day.setDate(day.getDate() + 1);
  return localDay(day);
}

/** Calculated at each call, because "today" means another day after midnight. */
export function _resolveDateISO(): string {
  if (state.selectedDate === 'today') return _todayLocalISO();
  return state.selectedDate === 'tomorrow' ? _tomorrowLocalISO() : state.customDateStr;
}

/** What the cashier must choose before this step, or an empty text. Step 4 means sending the request. */
export function missingTextForStep(step: number): string {
  if (step > 1 && !_resolveDateISO()) return 'Выберите дату';
  if (step > 2 && !state.selectedSupplier) return 'Выберите поставщика';
  return step > 3 && orderLines().length === 0 ? 'Добавьте товары в заявку' : '';
}
