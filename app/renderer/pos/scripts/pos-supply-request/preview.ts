/** Shows the whole request, so that the cashier reads it before sending it. */
import { findById, setText } from '../../lib/dom.ts';
import { closeShownKeyboard } from '../../lib/fields.ts';
import { dropFocus } from '../../lib/focus.ts';
import { createTokenKeeper } from '../../lib/unanswered-requests.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { posClientToken, showToast } from '../pos-core/index.ts';
import { defineWindow, isSecondTouch } from '../pos-keys/index.ts';
import { createRequestDocument } from './document.ts';
import { askSupplyServer, REQUESTS_PATH, showReplyError } from './server-requests.ts';
import { _resolveDateISO, missingTextForStep, orderLines, state } from './state.ts';
import { closeSupplyRequestModal } from './window.ts';

/**
 * The wizard has three steps. Asking what step 4 lacks checks that the date, the supplier and the
 * goods are all there.
 */
const SENDING_STEP = 4;
const newRequestOptions = {
  method: 'POST',
  label: 'Создать заявку',
  done: 'создана',
  refused: 'Не удалось создать заявку',
} as const;
const draftOptions = {
  method: 'PUT',
  label: 'Сохранить',
  done: 'сохранена',
  refused: 'Не удалось сохранить',
} as const;

/**
 * Keeps the token of a request until the server has confirmed it, so that a repeat after a lost
 * answer can carry the same token.
 */
const tokens = createTokenKeeper(() => posClientToken());
/**
 * Stops a second call while the first one waits for its answer.
 */
let _submitInflight = false;

defineWindow('csrPreviewModal', { keys: 'own' });

/**
 * Without an id of a draft the request is new and is created; otherwise the draft is overwritten.
 */
const currentSendOptions = () => (state.editingId === null ? newRequestOptions : draftOptions);

/**
 * Opens only for a complete request. The document is built at each opening, so it shows the cart
 * as it is now.
 */
export function csrOpenPreview(): void {
  if (missingTextForStep(SENDING_STEP)) return;
  closeShownKeyboard();
  dropFocus();
  findById('csrPreviewBody')?.replaceChildren(...createRequestDocument());
  setText('csrPreviewSubmitBtn', currentSendOptions().label);
  setWindowOpen('csrPreviewModal');
}

export function csrClosePreview(): void {
  dropFocus();
  setWindowOpen('csrPreviewModal', false);
}

/**
 * The button that sends the request appears where the button that opened the preview was. A double touch must
 * not send the request unread.
 */
export async function csrSubmitFromPreview(click?: MouseEvent): Promise<void> {
  if (!isSecondTouch(click)) await csrSubmitRequest();
}

/**
 * Sends the request and closes both windows on success. After a refusal they stay open and the
 * cart is kept, so the cashier can try again.
 */
export async function csrSubmitRequest(): Promise<void> {
  if (_submitInflight || missingTextForStep(SENDING_STEP)) return;
  const { method, done, refused } = currentSendOptions();
  // Read before the wait, because the cashier can begin another request until the answer comes.
  const { editingId, cart: sentCart } = state;
  // Only the ordered lines are sent. Goods for exchange appear in the document on the screen but
  // not here.
  const body = {
    supplier_id: state.selectedSupplier?.id,
    requested_date: _resolveDateISO(),
    items: orderLines().map(({ product, qty }) => ({ product_id: product.id, quantity: qty })),
  };
  setSubmitting(true);
  const path = editingId === null ? REQUESTS_PATH : `${REQUESTS_PATH}/${editingId}`;
  // Made from the path and the body before the token is added to it, so the token is not part of
  // what it is kept for.
  const client_token = tokens.tokenFor(path, body);
  const reply = await askSupplyServer<{ number: string }>('submit', path, {
    method,
    body: { ...body, client_token },
  });
  // Comes before the answer is checked, so the button works again after a refusal too.
  setSubmitting(false);
  if (!reply.ok || !reply.answer.success) return showReplyError(reply, refused);
  // Runs only after success, so the next request gets a token of its own.
  tokens.forget();
  showToast(`Заявка №${reply.answer.number} ${done}`);
  // A new cart means that the cashier has begun another supply request. Then the window stays open.
  if (state.cart !== sentCart) return;
  csrClosePreview();
  closeSupplyRequestModal();
}

/**
 * The flag and the button change together. The flag does the blocking, since csrSubmitRequest can
 * also be called without the button.
 */
function setSubmitting(isBusy: boolean): void {
  _submitInflight = isBusy;
  findById('csrPreviewSubmitBtn')?.toggleAttribute('disabled', isBusy);
}
