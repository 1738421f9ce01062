/** Tells a customer the price without selling. Every check is logged: the shop watches for goods sold past the till. */

import type { Product } from '../../../../records/product.ts';
import { make } from '../../../lib/elements.ts';
import { setAmount, tenge } from '../../lib/amounts.ts';
import { cashier, shopRules } from '../../lib/context.ts';
import { find, setText } from '../../lib/dom.ts';
import { formatWeight, isWeightUnit } from '../../lib/format.ts';
import { promoPercent, totalAlone } from '../../lib/line.ts';
import { askServer, NO_TIMEOUT } from '../../lib/server.ts';
import { showWindow } from '../../lib/windows.ts';
import { _isZeroPrice } from '../pos-cart/index.ts';
import { focusSearchInput, posClientToken, showToast } from '../pos-core/index.ts';
import { defineWindow } from '../pos-keys/index.ts';

const SHOWN_SECONDS = 5;

Object.assign(globalThis, { priceCheckMode: false } satisfies Partial<typeof globalThis>);

let _priceCheckInterval: ReturnType<typeof setInterval> | undefined;

defineWindow('priceCheckModal', { close: closePriceCheckModal, closesBeside: true });

/** While the mode is on, what is scanned or found shows its price and stays out of the receipt. */
export function togglePriceCheckMode(): void {
  priceCheckMode = !priceCheckMode;
  find('priceCheckBtn')?.classList.toggle('active', priceCheckMode);
  const field = find<HTMLInputElement>('searchInput');
  if (field) {
    field.classList.toggle('price-check-mode', priceCheckMode);
    field.placeholder = priceCheckMode
      ? 'ПРОВЕРКА ЦЕНЫ: сканируйте или ищите товар...'
      : 'Поиск или сканирование штрихкода...';
  }
  if (priceCheckMode) showToast('Режим проверки цены включён', 'info');
  focusSearchInput();
}

export function showPriceCheckResult(product: Product): void {
  logPriceCheck(product);
  setText('priceCheckName', product.name);
  setText('priceCheckBarcode', product.barcode || '');
  showPrice(product);
  showWindow('priceCheckModal');
  countDown();
  window._clearPosSearchInput?.();
}

/** What a receipt with this alone would ask; the open one's discounts are another customer's. */
function showPrice(product: Product): void {
  if (_isZeroPrice(product.price)) {
    setText('priceCheckPrice', 'Нет цены');
    setText('priceCheckNote', '');
    return;
  }
  const unit = (product.unit ?? '').replace(/\.$/, '');
  const labelled = Number(product.weight_from_barcode) || 0;
  const line = { ...product, quantity: labelled || 1, service_fee: Boolean(product.service_fee) };
  const promo = promoPercent(product);
  setAmount('priceCheckPrice', totalAlone([line], shopRules()));
  if (!labelled && isWeightUnit(unit)) {
    find('priceCheckPrice')?.append('\u00a0', make('span', { className: 'tenge' }, `за ${unit}`));
  }
  const notes = [
    labelled ? `${formatWeight(labelled)} ${unit} по ${tenge(product.price)}` : '',
    promo ? `Акция −${promo}%, без неё ${tenge(totalAlone([{ ...line, promo: null }], shopRules()))}` : '',
  ];
  setText('priceCheckNote', notes.filter(Boolean).join(' · '));
}

/** The latest product always has its full five seconds. */
function countDown(): void {
  clearInterval(_priceCheckInterval);
  let left = SHOWN_SECONDS;
  showTimeLeft(left);
  _priceCheckInterval = setInterval(() => {
    left -= 1;
    if (left > 0) showTimeLeft(left);
    else closePriceCheckModal();
  }, 1000);
}

function showTimeLeft(seconds: number): void {
  setText('priceCheckCountdown', `Закроется через ${seconds} сек`);
  const bar = find('priceCheckProgress');
  if (!bar) return;
  bar.style.transition = seconds === SHOWN_SECONDS ? 'none' : 'width 1s linear';
  bar.style.width = `${(seconds / SHOWN_SECONDS) * 100}%`;
}

export function closePriceCheckModal(): void {
  clearInterval(_priceCheckInterval);
  showWindow('priceCheckModal', false);
  focusSearchInput();
}

/** The program keeps the check and sends it later; a browser sends it at once. */
export async function logPriceCheck(product: Product): Promise<void> {
  try {
    const save = window.DesktopBridge?.savePriceCheck;
    if (save) {
      await save({
        product_id: product.id,
        product_name: product.name,
        price: product.price,
        cashier_id: cashier()?.id ?? 0,
        register_id: currentShift?.register_id ?? null,
        created_at: new Date().toISOString(),
      });
      return;
    }
    const body = { product_id: product.id, price: product.price, client_token: posClientToken() };
    const { failure } = await askServer('/api/pos/price-check', { body, timeoutMs: NO_TIMEOUT });
    if (failure) throw failure;
  } catch (error) {
    console.error('[price check] not logged:', error);
  }
}
