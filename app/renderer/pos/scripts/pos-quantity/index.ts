/** The quantity window: changes the quantity of one line, by touch or from the keyboard. */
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
