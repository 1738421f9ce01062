/** The quantity window: the amount of one line of the receipt, by touch or from the keyboard. */
export {
  addToQtyValue,
  applyQuantity,
  closeQtyModal,
  numpadClear,
  numpadPress,
  openQtyModalForItem,
  qtyWindowLine,
  setQtyValue,
  showQuantityModal,
} from './window.ts';
