/**
 * Goods sold by weight get a barcode that the scales can print. The supplier's barcode becomes an extra code.
 */

import { showToast } from '../toasts.ts';
import { fetchNextScalesNumber, randomInteger } from './codes.ts';
import { addModalCode, removeModalCode } from './extra-codes.ts';
import { fieldText, findField, findList, setFieldValue } from './fields.ts';

const BARCODE_KEPT_TEXT = 'ШК поставщика сохранён в доп. коды';

/**
 * Counts the calls of `onModalUnitChange`, so that a call can tell after its wait whether a newer
 * one has started.
 */
let lastChange = 0;

export async function onModalUnitChange(): Promise<void> {
  const change = ++lastChange;
  // Any other unit, or a missing list, brings the supplier's barcode back.
  if (!/^кг\.?$/i.test(findList('unit')?.value ?? '')) {
    restoreSupplierBarcode();
    return;
  }
  const barcodeField = findField('barcode');
  const supplierBarcode = fieldText('barcode');
  // A barcode such as 2760042 already has the form made below. Without this check, a repeated call
  // would keep it as the supplier's barcode.
  if (!barcodeField || (supplierBarcode.startsWith('27') && supplierBarcode.length <= 7)) return;
  if (supplierBarcode) {
    // Stored before the wait, so that a change to another unit can restore the barcode even while
    // the number is still being fetched.
    window.modalOriginalBarcode = supplierBarcode;
    addModalCode(supplierBarcode);
  }

  const { number, isGuess } = await findScalesNumber();
  // Ignore the answer if the unit was changed again or the window was closed in the meantime.
  if (!number || change !== lastChange || !barcodeField.isConnected) return;
  // The number 42 becomes 0042, and the barcode 2760042.
  const barcode = `276${number.padStart(4, '0')}`;
  setFieldValue(findField('scales-number'), number);
  setFieldValue(barcodeField, barcode);
  if (!supplierBarcode) showToast(`Весовой ШК: ${barcode}`, 'success');
  else showToast(isGuess ? BARCODE_KEPT_TEXT : `${BARCODE_KEPT_TEXT}. Весовой ШК: ${barcode}`, 'success');
}

async function findScalesNumber(): Promise<{ number: string; isGuess: boolean }> {
  try {
    // A number that is already in the field is used again.
    return { number: fieldText('scales-number') || (await fetchNextScalesNumber()), isGuess: false };
  } catch (error) {
    console.error('Error generating weighted barcode:', error);
    // The goods still get a number if the fetch fails. `isGuess` keeps the barcode out of the
    // message about the supplier's code.
    return { number: String(randomInteger(1000, 8999)), isGuess: true };
  }
}

function restoreSupplierBarcode(): void {
  const supplierBarcode = window.modalOriginalBarcode;
  if (!supplierBarcode) return;
  setFieldValue(findField('barcode'), supplierBarcode);
  // If the tag was removed by hand, `indexOf` gives -1 and the list stays as it is.
  removeModalCode(window.modalAdditionalCodes.indexOf(supplierBarcode));
  setFieldValue(findField('scales-number'), '');
  showToast('ШК поставщика возвращён', 'info');
  window.modalOriginalBarcode = null;
}
