import type { ChosenComponent, Product } from '../../../../records/product.ts';
import { byId } from '../../../lib/elements.ts';
import { pause } from '../../../lib/pause.ts';
import { dropFocus } from '../../lib/focus.ts';
import { answerLimit } from '../../lib/server.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { askWaitingWeights } from '../pos-cart/index.ts';
import { focusSearchInput, showToast } from '../pos-core/index.ts';
import { defineWindow, isSecondTouch } from '../pos-keys/index.ts';
import { awaitBeforePayment } from '../pos-search/index.ts';
import {
  type BundleWizard,
  chosenComponents,
  createBundleWizard,
  currentSlotStep,
  stepCount,
} from './choice.ts';
import { _bcRenderModal } from './draw.ts';
import { _bcLoadProducts, bcProductCache } from './products.ts';

const LONGEST_LOADING_MS = 8000;

/** `chosen` is null when the cashier has pressed "Отмена". */
type OnComplete = (chosen: ChosenComponent[] | null) => void;

type BundleRequest = BundleWizard & { callback: OnComplete };

let _bcModalState: BundleRequest | null = null;
/**
 * Bundles that came while the cashier is choosing another one. The wizard opens for each of them in turn,
 * even if the bundle before was cancelled.
 */
const waitingBundles: BundleRequest[] = [];
let closeCallbacks: (() => void)[] = [];

defineWindow('bundleChoiceModal', { close: _bcCloseModal });

/** `onComplete` is not called when Escape closes the wizard. */
export async function openBundleChoiceModal(product: Product, onComplete: OnComplete): Promise<void> {
  const choice = { ...createBundleWizard(product), callback: onComplete };
  if (stepCount(choice) === 0) return onComplete([]);
  if (!_bcModalState) return openWizard(choice);
  waitingBundles.push(choice);
  showNextBundleNotice(choice);
}

async function openWizard(choice: BundleRequest): Promise<void> {
  _bcModalState = choice;
  // Open the wizard even if its products did not load, because the cashier can still cancel it. If it never
  // opened, the waiting bundles would never get their turn.
  const opening = Promise.race([_bcLoadProducts(choice.choices), pause(answerLimit(LONGEST_LOADING_MS))])
    .catch((error) => console.error('[bundle]', error))
    .then(() => {
      if (_bcModalState !== choice) return;
      dropFocus();
      setWindowOpen('bundleChoiceModal');
      showStep(choice, 0);
    });
  await awaitBeforePayment(opening);
}

/**
 * Two equal bundles look alike. Without a notice the second one would look like the first one, still open.
 */
function showNextBundleNotice({ bundleProduct }: BundleWizard): void {
  showToast(`Следующий комплект: ${bundleProduct.name || 'без названия'}`, 'info');
}

/** Resolves when all waiting bundles are chosen or cancelled. Undefined when no bundle is being chosen. */
export function bundleChoiceUnderWay(): Promise<void> | undefined {
  return _bcModalState ? new Promise((resolve) => closeCallbacks.push(resolve)) : undefined;
}

function showStep(choice: BundleWizard, index: number): void {
  choice.currentChoiceIdx = index;
  _bcRenderModal(choice);
  byId('bcModalGrid').scrollTop = 0;
}

export function _bcNext(click?: MouseEvent): void {
  const choice = _bcModalState;
  // "Готово" is in the place of "Далее". A double touch would press both and give every gift unasked.
  if (!choice || isSecondTouch(click) || currentSlotStep(choice)?.isComplete === false) return;
  if (choice.currentChoiceIdx + 1 < stepCount(choice)) showStep(choice, choice.currentChoiceIdx + 1);
  else finishWizard(chosenComponents(choice, bcProductCache));
}

export function _bcBack(click?: MouseEvent): void {
  const choice = _bcModalState;
  if (!choice || isSecondTouch(click)) return;
  if (choice.currentChoiceIdx > 0) showStep(choice, choice.currentChoiceIdx - 1);
  else finishWizard(null);
}

function finishWizard(chosen: ChosenComponent[] | null): void {
  const callback = _bcModalState?.callback;
  _bcCloseModal();
  callback?.(chosen);
}

export function _bcCloseModal(): void {
  _bcModalState = null;
  dropFocus();
  setWindowOpen('bundleChoiceModal', false);
  focusSearchInput();
  const next = waitingBundles.shift();
  if (next) {
    showNextBundleNotice(next);
    openWizard(next);
    return;
  }
  askWaitingWeights();
  for (const resolve of closeCallbacks) resolve();
  closeCallbacks = [];
}
