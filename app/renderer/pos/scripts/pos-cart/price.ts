import type { CartLine } from '../../globals.ts';
import { askAdminIfWanted } from '../../lib/admin.ts';
import { tenge } from '../../lib/amounts.ts';
import { find, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { askServer } from '../../lib/server.ts';
import { typedPrice, typePrice } from '../../lib/typed-price.ts';
import { showWindow } from '../../lib/windows.ts';
import { focusSearchInput, showToast } from '../pos-core/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { renderCart } from './draw.ts';
import { showLineTotal } from './sums.ts';

/** The line whose price is being typed. Rows may move while the window is open; the line stays the same. */
let repriced: CartLine | null = null;
let typed = '';

defineWindow('changePriceModal', {
  close: closeChangePriceModal,
  enter: applyChangePrice,
  number: {
    field: 'changePriceInput',
    press: changePriceNumpadPress,
    erase: changePriceNumpadClear,
    point: true,
    money: true,
  },
});

/** The window exists only where the shop's page offers price changes. */
export function openChangePriceModal(index: number): void {
  const line = cart[index];
  if (!line || !find('changePriceModal')) return;
  askAdminIfWanted('change_price', { name: line.name, current_price: line.price }, () => openWindow(line));
}

function openWindow(line: CartLine): void {
  repriced = line;
  setText('changePriceProductName', line.name);
  setText('changePriceCurrent', tenge(line.price));
  show('');
  dropFocus();
  showWindow('changePriceModal');
}

export function changePriceNumpadPress(key: string): void {
  show(typePrice('changePriceInput', typed, key));
}

export function changePriceNumpadClear(): void {
  show(typePrice('changePriceInput', typed, 'back'));
}

function show(text: string): void {
  typed = text;
  const field = find<HTMLInputElement>('changePriceInput');
  if (field) field.value = text;
}

/** The receipt takes the new price at once; the shop's catalogue takes it when the server does. */
export async function applyChangePrice(): Promise<void> {
  const price = typedPrice(typed);
  if (!price) {
    showToast('Цена должна быть больше 0', 'error');
    return;
  }
  const line = repriced && cart.includes(repriced) ? repriced : null;
  closeChangePriceModal();
  if (!line) return;
  // The universal product stands for many things, each with a price of its own.
  const isLinesOwn = !line.product_id || line.is_universal;
  const isSameProduct = (one: CartLine) => one.product_id === line.product_id && !one.is_universal;
  for (const one of isLinesOwn ? [line] : cart.filter(isSameProduct)) one.price = price;
  renderCart();
  showLineTotal(line);
  if (isLinesOwn || (await saveOnServer(line.product_id, price))) showToast('Цена обновлена');
  else showToast('Цена изменена только в этом чеке: сервер её не принял', 'warning');
}

async function saveOnServer(productId: number, price: number): Promise<boolean> {
  const { ok, failure } = await askServer(`/api/pos/update-price/${productId}`, {
    body: { sale_price: price },
  });
  if (failure) console.error('[price] the server did not take the new price:', failure);
  // The till may be searching here, for the next customer too.
  if (ok) window.DesktopBridge?.upsertProductsOffline?.([{ id: productId, price }]).catch(() => undefined);
  return ok;
}

export function closeChangePriceModal(): void {
  showWindow('changePriceModal', false);
  repriced = null;
  show('');
  focusSearchInput();
}
