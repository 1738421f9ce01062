/** The cashier asks a supplier for goods. The request is kept on the shop server, so only its page has this. */
export { csrToggleExchange } from './cart.ts';
export { csrCustomDateChanged, csrSelectDate } from './date.ts';
export { csrCloseDeleteConfirm, csrConfirmDelete, csrDeleteDraft } from './drafts.ts';
export {
  csrFilterProducts,
  csrOpenQtyModal,
  csrRemoveFromCart,
  csrTileDecrement,
  csrTileTap,
} from './goods.ts';
export {
  csrClosePreview,
  csrOpenPreview,
  csrSubmitFromPreview,
  csrSubmitRequest,
} from './preview.ts';
export { csrCloseQtyModal, csrQtyAppend, csrQtyBackspace, csrQtyConfirm } from './quantity.ts';
export { csrBackStep, csrGoToStep, csrNextStep } from './steps.ts';
export {
  csrClearSupplierInput,
  csrCloseSupplierPicker,
  csrOpenSupplierPicker,
  csrPickerFilter,
  csrPickSupplier,
  csrSupplierSearchInput,
} from './supplier.ts';
export { closeSupplyRequestModal, csrAskToClose, openSupplyRequestModal } from './window.ts';
export { csrEditDraft, csrStartNewDraft } from './wizard.ts';
