import type { ChosenComponent, Product } from '../../../../records/product.ts';
import { byId } from '../../../lib/elements.ts';
import { pause } from '../../../lib/pause.ts';
import { dropFocus } from '../../lib/focus.ts';
import { showWindow } from '../../lib/windows.ts';
import { askWaitingWeights } from '../pos-cart/index.ts';
import { focusSearchInput, showToast } from '../pos-core/index.ts';
import { defineWindow, isSecondTouch } from '../pos-keys/index.ts';
import { awaitBeforePayment } from '../pos-search/index.ts';
import { type Choice, chosenComponents, slotStep, startChoice, stepCount } from './choice.ts';
import { _bcRenderModal } from './draw.ts';
import { _bcLoadProducts, bcProductCache } from './products.ts';

const LONGEST_LOADING_MS = 8000;

/** Null: the cashier cancelled. */
type OnComplete = (chosen: ChosenComponent[] | null) => void;

type Asked = Choice & { callback: OnComplete };

let _bcModalState: Asked | null = null;
/** Those that came while another one is being chosen: each is asked, however the one before it has ended. */
const waiting: Asked[] = [];
let whenClosed: (() => void)[] = [];

defineWindow('bundleChoiceModal', { close: _bcCloseModal });

/** The caller gets no answer when Escape closes the wizard. */
export async function openBundleChoiceModal(product: Product, onComplete: OnComplete): Promise<void> {
  const choice = { ...startChoice(product), callback: onComplete };
  if (stepCount(choice) === 0) return onComplete([]);
  if (!_bcModalState) return ask(choice);
  waiting.push(choice);
  sayNext(choice);
}

async function ask(choice: Asked): Promise<void> {
  _bcModalState = choice;
  // Without its tiles it can still be cancelled; unopened it would hold up all that wait.
  const opening = Promise.race([_bcLoadProducts(choice.choices), pause(LONGEST_LOADING_MS)])
    .catch((error) => console.error('[bundle]', error))
    .then(() => {
      if (_bcModalState !== choice) return;
      dropFocus();
      showWindow('bundleChoiceModal');
      showStep(choice, 0);
    });
  await awaitBeforePayment(opening);
}

/** Two of one kind look alike: without a word the second is taken for the first, which has not gone. */
function sayNext({ bundleProduct }: Choice): void {
  showToast(`Следующий комплект: ${bundleProduct.name || 'без названия'}`, 'info');
}

/** Settles when the last waiting bundle has been chosen or given up; nothing while there is none. */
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
  const next = waiting.shift();
  if (next) {
    sayNext(next);
    ask(next);
    return;
  }
  askWaitingWeights();
  for (const resolve of whenClosed) resolve();
  whenClosed = [];
}
