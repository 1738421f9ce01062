/*
 * Builds one sale record in a single synchronous pass from the payment passed in and the page's
 * shared state: cart, selected accounts, seller, debt customer and restored receipt. The cart
 * lines are priced first, and both the `items` and the `printed` rows come from that result.
 */
import { currentCashier } from '../../lib/context.ts';
import {
  getCartTotal,
  getItemDiscountAmount,
  getItemDiscountPercent,
  getServiceFeeAmount,
  getServiceFeeName,
  getServiceFeePercent,
} from '../pos-cart/index.ts';
import { calcItemSum } from '../pos-core/index.ts';
import { getOperationId } from './operation.ts';
import type { Payment, Sale } from './records.ts';

/** Copies everything that belongs to the sale. Later changes on the page belong to the next customer. */
export function captureSale(payment: Payment): Sale {
  const { payment_method: method } = payment;
  // Discount and total are worked out once per line, so `items`, `printed` and `discount_amount`
  // agree. A line sum of 1000 with a discount of 150 gives a total of 850 in both lists and adds
  // 150 to `discount_amount`.
  const lines = cart.map((line) => {
    const discount = getItemDiscountAmount(line);
    return { line, discount, total: (calcItemSum(line) || 0) - discount };
  });
  const items = lines.map(({ line, discount, total }) => ({
    product_id: line.product_id,
    name: line.name,
    quantity: line.quantity,
    price: line.price,
    unit: line.unit,
    total,
    discount,
    discount_percent: getItemDiscountPercent(line),
    mark_code: line.mark_code ?? null,
    chosen_components: line.chosen_components ?? null,
    is_bundle: line.is_bundle === true,
    service_fee: line.service_fee === true,
  }));
  // The loyalty hook is optional and may change this object, so it must run before the spread
  // below copies the fields into the sale.
  const withCustomer: Pick<Sale, 'items' | 'loyalty'> = { items };
  window.loyaltyAttach?.(withCustomer);
  const user = currentCashier();
  // A card payment can carry only `bank_account_id`, a mixed one both ids, any other method
  // neither, even if an account is still selected. An unset id leaves its key out.
  const isOnCard = method === 'card' || method === 'mixed';
  // The keys of `sold` are the cart's own line objects, so two lines of one product stay separate.
  return {
    ...payment,
    ...withCustomer,
    operation_id: getOperationId(),
    sold: new Map(cart.map((line) => [line, line.quantity])),
    printed: lines.map(({ line, discount, total }) => ({
      name: line.name,
      product_name: line.name,
      barcode: line.barcode,
      ntin: line.ntin ?? null,
      quantity: line.quantity,
      price: line.price,
      unit: line.unit,
      total,
      discount,
      chosen_components: line.chosen_components ?? null,
    })),
    total: getCartTotal(),
    discount_amount: lines.reduce((sum, { discount }) => sum + discount, 0),
    fee: {
      service_fee_amount: getServiceFeeAmount(),
      service_fee_percent: getServiceFeePercent(),
      service_fee_name: getServiceFeeName(),
    },
    cashier: {
      cashier_id: user?.id || 1,
      cashier_name: user?.display_name || user?.name || user?.username || 'Кассир',
    },
    customer: (method === 'debt' && window.selectedCustomerForDebt) || null,
    seller: currentSellerId ? { seller_id: currentSellerId, seller_name: currentSellerName } : null,
    held: {
      source_pending_receipt: window._restoredPendingNumber ?? null,
      source_chain_id: window._restoredChainId ?? null,
    },
    banks: {
      ...(isOnCard && selectedBankAccountId && { bank_account_id: selectedBankAccountId }),
      ...(method === 'mixed' &&
        selectedBankAccountIdLeft && { bank_account_id_left: selectedBankAccountIdLeft }),
    },
    loyaltyInfo: window.loyaltyReceiptInfo?.() ?? null,
  };
}
