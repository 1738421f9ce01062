/*
 * Puts a question before a step and runs the step on OK, holding the caller's action in one
 * variable that closing empties.
 */
import { find, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { showWindow } from '../../lib/windows.ts';
import { defineWindow, isSecondTouch } from '../pos-keys/index.ts';

interface Confirmation {
  title?: string;
  text?: string;
  okLabel?: string;
  /** A class of the OK key. */
  okStyle?: string;
  action(): unknown;
}

let pending: Confirmation['action'] | undefined;

defineWindow('deliveryConfirmModal', { close: closeDeliveryConfirm });

export function openDeliveryConfirm({ title, text, okLabel, okStyle, action }: Confirmation): void {
  setText('deliveryConfirmTitle', title ?? 'Подтвердить?');
  setText('deliveryConfirmText', text ?? '');
  setText('deliveryConfirmOkBtn', okLabel ?? 'Подтвердить');
  // Writes the full class list again, since adding a class would keep the one from the last
  // question.
  find('deliveryConfirmOkBtn')?.setAttribute('class', `btn ${okStyle ?? 'btn-main'}`);
  pending = action;
  dropFocus();
  showWindow('deliveryConfirmModal');
}

export function acceptDeliveryConfirm(click?: MouseEvent): void {
  if (isSecondTouch(click)) return;
  // Copied before closing empties the variable. The action runs last, so a new question that it
  // opens isn't closed at once.
  const action = pending;
  closeDeliveryConfirm();
  action?.();
}

export function closeDeliveryConfirm(): void {
  dropFocus();
  showWindow('deliveryConfirmModal', false);
  pending = undefined;
}
