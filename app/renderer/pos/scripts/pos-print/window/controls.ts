import { findById } from '../../../lib/dom.ts';
import { fieldText } from '../../../lib/fields.ts';

export const WINDOW_ID = 'printerSettingsModal';

type ControlId = 'printerSelect' | 'paperWidthSelect' | 'printerLeftPadding' | 'printerRightPadding';

export const findControl = (id: ControlId) => findById<HTMLSelectElement | HTMLInputElement>(id)!;

/** A field of direct printing, which a page may lack. */
export const directFieldText = (id: string): string => fieldText(id).trim();

/** "0" through the driver, "1" in the printer's own letters, "2" dot by dot. */
export const chosenPrintMode = (): string =>
  (window.escposSupported?.() && directFieldText('escposMode')) || '0';

/** What the window shows now, saved or not. */
export function chosenSettings() {
  const wholeNumberIn = (id: ControlId) => Number.parseInt(findControl(id).value, 10) || 0;
  return {
    printer_name: findControl('printerSelect').value,
    paper_width: wholeNumberIn('paperWidthSelect') || 58,
    left_padding: wholeNumberIn('printerLeftPadding'),
    right_padding: wholeNumberIn('printerRightPadding'),
  };
}
