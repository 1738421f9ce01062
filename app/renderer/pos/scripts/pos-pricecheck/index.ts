/**
 * The price check: tells a customer the price without selling. Every check is logged, so that the shop can
 * find goods that were sold without the till.
 */

import type { Product } from '../../../../records/product.ts';
import { makeElement } from '../../../lib/elements.ts';
import { formatTenge, setAmount } from '../../lib/amounts.ts';
import { currentCashier, shopRules } from '../../lib/context.ts';
import { findById, setText } from '../../lib/dom.ts';
import { formatWeight, isWeightUnit } from '../../lib/format.ts';
import { promoPercent, totalWithPromotionsOnly } from '../../lib/line.ts';
import { askServer, NO_TIMEOUT } from '../../lib/server.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { _isZeroPrice } from '../pos-cart/index.ts';
import { focusSearchInput, showToast } from '../pos-core/index.ts';
import { defineWindow } from '../pos-keys/index.ts';

const SHOWN_SECONDS = 5;

Object.assign(globalThis, { priceCheckMode: false } satisfies Partial<typeof globalThis>);

let _priceCheckInterval: ReturnType<typeof setInterval> | undefined;

defineWindow('priceCheckModal', { close: closePriceCheckModal, closesOnOutsideTouch: true });

/** While this mode is on, a scanned or found product shows its price and is not added to the receipt. */
export function togglePriceCheckMode(): void {
  priceCheckMode = !priceCheckMode;
  findById('priceCheckBtn')?.classList.toggle('active', priceCheckMode);
  const field = findById<HTMLInputElement>('searchInput');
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
  setWindowOpen('priceCheckModal');
  startCountdown();
  window._clearPosSearchInput?.();
}

/** The price of this product alone. The discounts of the open receipt belong to another customer. */
function showPrice(product: Product): void {
  if (_isZeroPrice(product.price)) {
    setText('priceCheckPrice', 'Нет цены');
    setText('priceCheckNote', '');
    return;
  }
  const unit = (product.unit ?? '').replace(/\.$/, '');
  const labelledWeight = Number(product.weight_from_barcode) || 0;
  const line = { ...product, quantity: labelledWeight || 1, service_fee: Boolean(product.service_fee) };
  const promo = promoPercent(product);
  setAmount('priceCheckPrice', totalWithPromotionsOnly([line], shopRules()));
  if (!labelledWeight && isWeightUnit(unit)) {
    findById('priceCheckPrice')?.append('\u00a0', makeElement('span', { className: 'tenge' }, `за ${unit}`));
  }
  const notes = [
    labelledWeight ? `${formatWeight(labelledWeight)} ${unit} по ${formatTenge(product.price)}` : '',
    promo
      ? `Акция −${promo}%, без неё ${formatTenge(totalWithPromotionsOnly([{ ...line, promo: null }], shopRules()))}`
      : '',
  ];
  setText('priceCheckNote', notes.filter(Boolean).join(' · '));
}

/** Each product is shown for the full five seconds, even if the window was already open. */
function startCountdown(): void {
  clearInterval(_priceCheckInterval);
  let secondsLeft = SHOWN_SECONDS;
  showTimeLeft(secondsLeft);
  _priceCheckInterval = setInterval(() => {
    secondsLeft -= 1;
    if (secondsLeft > 0) showTimeLeft(secondsLeft);
    else closePriceCheckModal();
  }, 1000);
}

function showTimeLeft(seconds: number): void {
  setText('priceCheckCountdown', `Закроется через ${seconds} сек`);
  const bar = findById('priceCheckProgress');
  if (!bar) return;
  bar.style.transition = seconds === SHOWN_SECONDS ? 'none' : 'width 1s linear';
  bar.style.width = `${(seconds / SHOWN_SECONDS) * 100}%`;
}

export function closePriceCheckModal(): void {
  clearInterval(_priceCheckInterval);
  setWindowOpen('priceCheckModal', false);
  focusSearchInput();
}

/** The program stores the check on the till and sends it later. A browser sends it immediately. */
export async function logPriceCheck(product: Product): Promise<void> {
  try {
    const save = window.DesktopBridge?.savePriceCheck;
    if (save) {
      await save({
        product_id: product.id,
        product_name: product.name,
        price: product.price,
        cashier_id: currentCashier()?.id ?? 0,
        register_id: currentShift?.register_id ?? null,
        created_at: new Date().toISOString(),
      });
      return;
    }
    const body = { product_id: product.id, price: product.price };
    const { failure } = await askServer('/api/pos/price-check', { body, timeoutMs: NO_TIMEOUT });
    if (failure) throw failure;
  } catch (error) {
    console.error('[price check] not logged:', error);
  }
}
