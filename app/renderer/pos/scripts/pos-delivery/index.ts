/** Orders that a courier carries out. They live on the shop server, so only its page has them. */
import { watchForm } from './form/recipient.ts';

export {
  cancelDeliveryOrder,
  closeDeliveryCancelModal,
  setDeliveryCancelReason,
  submitDeliveryCancel,
} from './cancel.ts';
export { acceptDeliveryConfirm, closeDeliveryConfirm, openDeliveryConfirm } from './confirm.ts';
export {
  removeFromDeliveryCart,
  setDeliveryCost,
  setDeliveryCostPreset,
  updateDeliveryCartQty,
} from './form/cart.ts';
export {
  loadDeliveryCategories,
  selectDeliveryCategory,
  setDeliveryProductSource,
} from './form/categories.ts';
export { submitDeliveryOrder, submitDeliveryOrderAndPay } from './form/create.ts';
export { addProductToDelivery, searchProductForDelivery, setDeliverySource } from './form/goods.ts';
export {
  applyPhoneMask,
  searchDeliveryCustomer,
  selectDeliveryCustomer,
  showDeliveryPart,
} from './form/recipient.ts';
export { formatPhone } from './form/typed.ts';
export { loadDeliveryOrders, setDeliveryFilter } from './list.ts';
export { submitDeliveryPayment } from './payment/pay.ts';
export {
  closeDeliveryPaymentModal,
  openDeliveryPayment,
  setDeliveryPaymentMethod,
} from './payment/window.ts';
export { completeDeliveryOrder, reprintDeliveryReceipt, shipOrder, startCookingOrder } from './steps.ts';
export { closeDeliveryModal, showDeliveryModal, switchDeliveryView } from './window.ts';

document.addEventListener('DOMContentLoaded', watchForm);
