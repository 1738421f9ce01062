/** The last look at the request, and the only place from which it is sent. */
import { find, setText } from '../../lib/dom.ts';
import { closeShownKeyboard } from '../../lib/fields.ts';
import { dropFocus } from '../../lib/focus.ts';
import { tokenKeeper } from '../../lib/unanswered.ts';
import { showWindow } from '../../lib/windows.ts';
import { posClientToken, showToast } from '../pos-core/index.ts';
import { defineWindow, isSecondTouch } from '../pos-keys/index.ts';
import { requestDocument } from './document.ts';
import { ask, complain, REQUESTS } from './server.ts';
import { _resolveDateISO, missingBefore, orderLines, state } from './state.ts';
import { closeSupplyRequestModal } from './window.ts';

const SENDING = 4;
const creating = {
  method: 'POST',
  label: 'Создать заявку',
  done: 'создана',
  refused: 'Не удалось создать заявку',
} as const;
const saving = {
  method: 'PUT',
  label: 'Сохранить',
  done: 'сохранена',
  refused: 'Не удалось сохранить',
} as const;

const tokens = tokenKeeper(() => posClientToken());
let _submitInflight = false;

defineWindow('csrPreviewModal', { keys: 'own' });

const sending = () => (state.editingId === null ? creating : saving);

export function csrOpenPreview(): void {
  if (missingBefore(SENDING)) return;
  closeShownKeyboard();
  dropFocus();
  find('csrPreviewBody')?.replaceChildren(...requestDocument());
  setText('csrPreviewSubmitBtn', sending().label);
  showWindow('csrPreviewModal');
}

export function csrClosePreview(): void {
  dropFocus();
  showWindow('csrPreviewModal', false);
}

/** Its key lies where the one that opens the preview was: a double touch would send the request unseen. */
export async function csrSubmitFromPreview(click?: MouseEvent): Promise<void> {
  if (!isSecondTouch(click)) await csrSubmitRequest();
}

export async function csrSubmitRequest(): Promise<void> {
  if (_submitInflight || missingBefore(SENDING)) return;
  const { method, done, refused } = sending();
  const { editingId, cart: sentCart } = state;
  const body = {
    supplier_id: state.selectedSupplier?.id,
    requested_date: _resolveDateISO(),
    items: orderLines().map(({ product, qty }) => ({ product_id: product.id, quantity: qty })),
  };
  setBusy(true);
  const path = editingId === null ? REQUESTS : `${REQUESTS}/${editingId}`;
  const client_token = tokens.tokenFor(path, body);
  const reply = await ask<{ number: string }>('submit', path, { method, body: { ...body, client_token } });
  setBusy(false);
  if (!reply.ok || !reply.answer.success) return complain(reply, refused);
  tokens.forget();
  showToast(`Заявка №${reply.answer.number} ${done}`);
  // Each request has a cart of its own: one that was begun meanwhile stays.
  if (state.cart !== sentCart) return;
  csrClosePreview();
  closeSupplyRequestModal();
}

function setBusy(isBusy: boolean): void {
  _submitInflight = isBusy;
  find('csrPreviewSubmitBtn')?.toggleAttribute('disabled', isBusy);
}
