/** The quantity window: the amount of one line of the receipt, by touch or from the keyboard. */
export { showQuantityModal, takeEarlyQuantity } from './key.ts';
export {
  addToQtyValue,
  applyQuantity,
  closeQtyModal,
  numpadClear,
  numpadPress,
  openQtyModalForItem,
  setQtyValue,
} from './window.ts';
