/** The quantity window: the amount of one line of the receipt, by touch or from the keyboard. */
export {
  addToQtyValue,
  applyQuantity,
  askedLine,
  closeQtyModal,
  numpadClear,
  numpadPress,
  openQtyModalForItem,
  setQtyValue,
  showQuantityModal,
} from './window.ts';
