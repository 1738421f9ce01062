/**
 * Orders that a courier delivers. They are kept on the server, so only the online page has them. The shown
 * list can be old, so the till reads an order again before it is paid or cancelled.
 */
import { addFormListeners } from './form/recipient.ts';

export {
  cancelDeliveryOrder,
  closeDeliveryCancelModal,
  setDeliveryCancelReason,
  submitDeliveryCancel,
} from './cancel-window.ts';
export { acceptDeliveryConfirm, closeDeliveryConfirm, openDeliveryConfirm } from './confirm-window.ts';
export {
  loadDeliveryCategories,
  selectDeliveryCategory,
  setDeliveryProductSource,
} from './form/categories.ts';
export { submitDeliveryOrder, submitDeliveryOrderAndPay } from './form/create-order.ts';
export {
  removeFromDeliveryCart,
  setDeliveryCost,
  setDeliveryCostPreset,
  updateDeliveryCartQty,
} from './form/delivery-cart.ts';
export { addProductToDelivery, searchProductForDelivery, setDeliverySource } from './form/goods.ts';
export { formatPhone } from './form/phone-and-cost.ts';
export {
  applyPhoneMask,
  searchDeliveryCustomer,
  selectDeliveryCustomer,
  showDeliveryPart,
} from './form/recipient.ts';
export { loadDeliveryOrders, setDeliveryFilter } from './order-list.ts';
export {
  completeDeliveryOrder,
  reprintDeliveryReceipt,
  shipOrder,
  startCookingOrder,
} from './order-steps.ts';
export { submitDeliveryPayment } from './payment/submit-payment.ts';
export {
  closeDeliveryPaymentModal,
  openDeliveryPayment,
  setDeliveryPaymentMethod,
} from './payment/window.ts';
export { closeDeliveryModal, showDeliveryModal, switchDeliveryView } from './window.ts';

document.addEventListener('DOMContentLoaded', addFormListeners);
