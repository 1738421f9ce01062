import { findById, setShown, setText } from '../../../lib/dom.ts';
import { chosenPrintMode, findControl } from './controls.ts';

export function _printFillPaddingSliders(): void {
  findControl('printerLeftPadding').value = String(receiptSettings.left_padding ?? 0);
  findControl('printerRightPadding').value = String(receiptSettings.right_padding ?? 2);
  showPrinterPaddings();
}

export function showPrinterPaddings(): void {
  for (const id of ['printerLeftPadding', 'printerRightPadding'] as const) {
    setText(`${id}Value`, `${findControl(id).value} мм`);
  }
}

/** Shows the paddings only for printing through the driver, because direct printing has none. */
export function printerPaddingVisibility(): void {
  const mode = chosenPrintMode();
  setShown('printerPaddingBlock', mode === '0');
  setShown('escposDriverHint', mode === '0');
  for (const part of document.querySelectorAll<HTMLElement>('.escpos-text-only')) part.hidden = mode === '2';
  for (const part of document.querySelectorAll<HTMLElement>('.escpos-raster-only'))
    part.hidden = mode !== '2';
  // This function may run often: the browser adds the same listener only once.
  findById('escposMode')?.addEventListener('change', printerPaddingVisibility);
}
