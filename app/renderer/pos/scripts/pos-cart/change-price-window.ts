import type { CartLine } from '../../globals.ts';
import { askAdminIfRequired } from '../../lib/admin.ts';
import { formatTenge } from '../../lib/amounts.ts';
import { findById, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { askServer } from '../../lib/server.ts';
import { applyPriceKey, parsePrice } from '../../lib/typed-price.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { focusSearchInput, showToast } from '../pos-core/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { renderCart } from './draw.ts';
import { showLineTotalToCustomer } from './sums.ts';

/** Longer than usual: if the till gave up too early, the next customer would pay the old price. */
const SAVE_TIMEOUT_MS = 10_000;

/** The line whose price is being typed. Its place in the cart can change while the window is open. */
let repricedLine: CartLine | null = null;
let typedText = '';

defineWindow('changePriceModal', {
  close: closeChangePriceModal,
  enter: applyChangePrice,
  number: {
    field: 'changePriceInput',
    press: changePriceNumpadPress,
    erase: changePriceNumpadClear,
    allowsPoint: true,
    isMoney: true,
  },
});

/** Does nothing on the offline page, which doesn't have this window. */
export function openChangePriceModal(index: number): void {
  const line = cart[index];
  if (!line || !findById('changePriceModal')) return;
  askAdminIfRequired('change_price', { name: line.name, current_price: line.price }, () =>
    openChangePriceWindow(line),
  );
}

function openChangePriceWindow(line: CartLine): void {
  repricedLine = line;
  setText('changePriceProductName', line.name);
  setText('changePriceCurrent', formatTenge(line.price));
  showTypedText('');
  dropFocus();
  setWindowOpen('changePriceModal');
}

export function changePriceNumpadPress(key: string): void {
  showTypedText(applyPriceKey('changePriceInput', typedText, key));
}

export function changePriceNumpadClear(): void {
  showTypedText(applyPriceKey('changePriceInput', typedText, 'back'));
}

function showTypedText(text: string): void {
  typedText = text;
  const field = findById<HTMLInputElement>('changePriceInput');
  if (field) field.value = text;
}

/** The receipt gets the new price immediately. The product gets it only if the server accepts it. */
export async function applyChangePrice(): Promise<void> {
  const price = parsePrice(typedText);
  if (!price) {
    showToast('Цена должна быть больше 0', 'error');
    return;
  }
  const line = repricedLine && cart.includes(repricedLine) ? repricedLine : null;
  closeChangePriceModal();
  if (!line) return;
  // Lines of the universal product are different goods, so each line has its own price.
  const isPriceOfLineOnly = !line.product_id || line.is_universal;
  const isSameProduct = (other: CartLine) => other.product_id === line.product_id && !other.is_universal;
  for (const changedLine of isPriceOfLineOnly ? [line] : cart.filter(isSameProduct))
    changedLine.price = price;
  renderCart();
  showLineTotalToCustomer(line);
  if (isPriceOfLineOnly || (await savePriceOnServer(line.product_id, price))) showToast('Цена обновлена');
  else showToast('Цена изменена только в этом чеке: сервер её не принял', 'warning');
}

async function savePriceOnServer(productId: number, price: number): Promise<boolean> {
  const { status, answer, failure, signedOut } = await askServer(`/api/pos/update-price/${productId}`, {
    body: { sale_price: price },
    timeoutMs: SAVE_TIMEOUT_MS,
  });
  // The answer may be empty. Then only the status counts.
  const ok = status >= 200 && status < 300 && !signedOut && answer.success !== false;
  if (failure) console.error('[price] the server did not take the new price:', failure);
  // The till may search its local database for the next customer's goods, so the database needs the new
  // price, too.
  if (ok) window.DesktopBridge?.upsertProductsOffline?.([{ id: productId, price }]).catch(() => undefined);
  return ok;
}

export function closeChangePriceModal(): void {
  setWindowOpen('changePriceModal', false);
  repricedLine = null;
  showTypedText('');
  focusSearchInput();
}
