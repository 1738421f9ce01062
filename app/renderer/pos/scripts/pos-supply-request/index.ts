/** Requests to suppliers for new goods. They are kept on the server, so only the online page has them. */
export { csrToggleExchange } from './cart.ts';
export { csrCustomDateChanged, csrSelectDate } from './date-step.ts';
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
export { csrCloseQtyModal, csrQtyAppend, csrQtyBackspace, csrQtyConfirm } from './quantity-window.ts';
export { csrEditDraft, csrStartNewDraft } from './start-wizard.ts';
export { csrBackStep, csrGoToStep, csrNextStep } from './steps.ts';
export {
  csrClearSupplierInput,
  csrCloseSupplierPicker,
  csrOpenSupplierPicker,
  csrPickerFilter,
  csrPickSupplier,
  csrSupplierSearchInput,
} from './supplier-step.ts';
export { closeSupplyRequestModal, csrAskToClose, openSupplyRequestModal } from './window.ts';
