/** Goods sold by weight get a barcode that the scales can print; the supplier's one stays as an extra code. */

import { showToast } from '../toasts.ts';
import { nextScalesNumber, randomFrom } from './codes.ts';
import { addModalCode, removeModalCode } from './extra-codes.ts';
import { field, list, textOf, write } from './fields.ts';

const KEPT = 'ШК поставщика сохранён в доп. коды';

let changes = 0;

export async function onModalUnitChange(): Promise<void> {
  const change = ++changes;
  if (!/^кг\.?$/i.test(list('unit')?.value ?? '')) {
    restoreSupplierBarcode();
    return;
  }
  const barcodeField = field('barcode');
  const supplier = textOf('barcode');
  if (!barcodeField || (supplier.startsWith('27') && supplier.length <= 7)) return;
  if (supplier) {
    window.modalOriginalBarcode = supplier;
    addModalCode(supplier);
  }

  const { number, isGuess } = await scalesNumber();
  // An answer that comes after the unit was changed again, or the window closed, is for nobody.
  if (!number || change !== changes || !barcodeField.isConnected) return;
  const barcode = `276${number.padStart(4, '0')}`;
  write(field('scales-number'), number);
  write(barcodeField, barcode);
  if (!supplier) showToast(`Весовой ШК: ${barcode}`, 'success');
  else showToast(isGuess ? KEPT : `${KEPT}. Весовой ШК: ${barcode}`, 'success');
}

async function scalesNumber(): Promise<{ number: string; isGuess: boolean }> {
  try {
    return { number: textOf('scales-number') || (await nextScalesNumber()), isGuess: false };
  } catch (error) {
    console.error('Error generating weighted barcode:', error);
    return { number: String(randomFrom(1000, 8999)), isGuess: true };
  }
}

function restoreSupplierBarcode(): void {
  const supplier = window.modalOriginalBarcode;
  if (!supplier) return;
  write(field('barcode'), supplier);
  removeModalCode(window.modalAdditionalCodes.indexOf(supplier));
  write(field('scales-number'), '');
  showToast('ШК поставщика возвращён', 'info');
  window.modalOriginalBarcode = null;
}
