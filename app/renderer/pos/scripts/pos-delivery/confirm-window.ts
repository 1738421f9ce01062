/*
 * Asks the cashier to confirm a step: the caller's action is kept while the window is open, runs
 * on OK and is dropped on closing.
 */
import { findById, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { defineWindow, isSecondTouch } from '../pos-keys/index.ts';

interface Confirmation {
  title?: string;
  text?: string;
  okLabel?: string;
  /** A CSS class of the OK button. */
  okStyle?: string;
  action(): unknown;
}

/**
 * Holds one action at a time: opening the window again replaces it.
 */
let pendingAction: Confirmation['action'] | undefined;

defineWindow('deliveryConfirmModal', { close: closeDeliveryConfirm });

export function openDeliveryConfirm({ title, text, okLabel, okStyle, action }: Confirmation): void {
  setText('deliveryConfirmTitle', title ?? 'Подтвердить?');
  setText('deliveryConfirmText', text ?? '');
  setText('deliveryConfirmOkBtn', okLabel ?? 'Подтвердить');
  // Replaces the whole attribute, so the style of the previous question can't remain.
  findById('deliveryConfirmOkBtn')?.setAttribute('class', `btn ${okStyle ?? 'btn-main'}`);
  pendingAction = action;
  dropFocus();
  setWindowOpen('deliveryConfirmModal');
}

export function acceptDeliveryConfirm(click?: MouseEvent): void {
  if (isSecondTouch(click)) return;
  // Taken out first, because closing clears it. Closing before the call lets the action open this
  // window again.
  const action = pendingAction;
  closeDeliveryConfirm();
  action?.();
}

export function closeDeliveryConfirm(): void {
  dropFocus();
  setWindowOpen('deliveryConfirmModal', false);
  pendingAction = undefined;
}
