import { closeShownKeyboard } from '../../lib/fields.ts';
import { drawFrame } from './frame.ts';
import { _loadSupplierProducts } from './goods.ts';
import { missingBefore, type Step, state } from './state.ts';

export function csrGoToStep(step: Step): void {
  if (missingBefore(step)) return;
  closeShownKeyboard();
  state.step = step;
  drawFrame();
  // So a load that failed is tried again by going back and on.
  if (step === 3 && state.supplierProducts.length === 0) _loadSupplierProducts();
}

export function csrNextStep(): void {
  csrGoToStep(state.step === 1 ? 2 : 3);
}

export function csrBackStep(): void {
  csrGoToStep(state.step === 3 ? 2 : 1);
}
