import { closeShownKeyboard } from '../../lib/fields.ts';
import { _loadSupplierProducts } from './goods.ts';
import { missingTextForStep, state, type WizardStep } from './state.ts';
import { drawWizardFrame } from './wizard-frame.ts';

export function csrGoToStep(step: WizardStep): void {
  if (missingTextForStep(step)) return;
  closeShownKeyboard();
  state.step = step;
  drawWizardFrame();
  // If the goods could not be loaded, the cashier can go back and forward to try again.
  if (step === 3 && state.supplierProducts.length === 0) _loadSupplierProducts();
}

export function csrNextStep(): void {
  csrGoToStep(state.step === 1 ? 2 : 3);
}

export function csrBackStep(): void {
  csrGoToStep(state.step === 3 ? 2 : 1);
}
