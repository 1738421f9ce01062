import type { ChosenComponent, Product } from '../../../../records/product.ts';
import { byId } from '../../../lib/elements.ts';
import { dropFocus } from '../../lib/focus.ts';
import { showWindow } from '../../lib/windows.ts';
import { askWaitingWeights } from '../pos-cart/index.ts';
import { focusSearchInput } from '../pos-core/index.ts';
import { defineWindow, isSecondTouch } from '../pos-keys/index.ts';
import { awaitBeforePayment } from '../pos-search/index.ts';
import { type Choice, chosenComponents, slotStep, startChoice, stepCount } from './choice.ts';
import { _bcRenderModal } from './draw.ts';
import { _bcLoadProducts, bcProductCache } from './products.ts';

/** Null: the cashier cancelled. */
type OnComplete = (chosen: ChosenComponent[] | null) => void;

let _bcModalState: (Choice & { callback: OnComplete }) | null = null;
let whenClosed: (() => void)[] = [];

defineWindow('bundleChoiceModal', { close: _bcCloseModal });

/** The caller gets no answer when Escape closes the wizard, or when another bundle takes its place. */
export async function openBundleChoiceModal(product: Product, onComplete: OnComplete): Promise<void> {
  const choice = { ...startChoice(product), callback: onComplete };
  if (stepCount(choice) === 0) return onComplete([]);
  _bcModalState = choice;
  // The tiles of a bundle that is being replaced must take no more touches.
  showWindow('bundleChoiceModal', false);
  const opening = _bcLoadProducts(choice.choices).then(() => {
    if (_bcModalState !== choice) return;
    dropFocus();
    showWindow('bundleChoiceModal');
    showStep(choice, 0);
  });
  await awaitBeforePayment(opening);
}

/** Settles when the wizard has closed, however; nothing while it holds no bundle. */
export function bundleChoiceUnderWay(): Promise<void> | undefined {
  return _bcModalState ? new Promise((resolve) => whenClosed.push(resolve)) : undefined;
}

function showStep(choice: Choice, index: number): void {
  choice.currentChoiceIdx = index;
  _bcRenderModal(choice);
  byId('bcModalGrid').scrollTop = 0;
}

export function _bcNext(click?: MouseEvent): void {
  const choice = _bcModalState;
  // "Готово" lies where "Далее" was: a double touch would give every gift unasked.
  if (!choice || isSecondTouch(click) || slotStep(choice)?.isComplete === false) return;
  if (choice.currentChoiceIdx + 1 < stepCount(choice)) showStep(choice, choice.currentChoiceIdx + 1);
  else answer(chosenComponents(choice, bcProductCache));
}

export function _bcBack(click?: MouseEvent): void {
  const choice = _bcModalState;
  if (!choice || isSecondTouch(click)) return;
  if (choice.currentChoiceIdx > 0) showStep(choice, choice.currentChoiceIdx - 1);
  else answer(null);
}

function answer(chosen: ChosenComponent[] | null): void {
  const callback = _bcModalState?.callback;
  _bcCloseModal();
  callback?.(chosen);
}

export function _bcCloseModal(): void {
  _bcModalState = null;
  dropFocus();
  showWindow('bundleChoiceModal', false);
  focusSearchInput();
  askWaitingWeights();
  for (const resolve of whenClosed) resolve();
  whenClosed = [];
}
