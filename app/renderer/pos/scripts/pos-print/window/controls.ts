import { findById } from '../../../lib/dom.ts';
import { fieldText } from '../../../lib/fields.ts';

export const WINDOW_ID = 'printerSettingsModal';

type ControlId = 'printerSelect' | 'paperWidthSelect' | 'printerLeftPadding' | 'printerRightPadding';

export const findControl = (id: ControlId) => findById<HTMLSelectElement | HTMLInputElement>(id)!;

/** The text of a field for direct printing. Empty if the page doesn't have the field. */
export const directFieldText = (id: string): string => fieldText(id).trim();

/** "0" prints through the driver, "1" directly in the printer's own font, "2" directly as a picture. */
export const chosenPrintMode = (): string =>
  (window.escposSupported?.() && directFieldText('escposMode')) || '0';

/** The settings that the window shows now, saved or not. */
export function chosenSettings() {
  const wholeNumberIn = (id: ControlId) => Number.parseInt(findControl(id).value, 10) || 0;
  return {
    printer_name: findControl('printerSelect').value,
    paper_width: wholeNumberIn('paperWidthSelect') || 58,
    left_padding: wholeNumberIn('printerLeftPadding'),
    right_padding: wholeNumberIn('printerRightPadding'),
  };
}
