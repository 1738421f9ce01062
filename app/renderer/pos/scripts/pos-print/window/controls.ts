import { find } from '../../../lib/dom.ts';
import { fieldText } from '../../../lib/fields.ts';

export const WINDOW = 'printerSettingsModal';

type Control = 'printerSelect' | 'paperWidthSelect' | 'printerLeftPadding' | 'printerRightPadding';

export const control = (id: Control) => find<HTMLSelectElement | HTMLInputElement>(id)!;

/** A field of direct printing, which a page may lack. */
export const directField = (id: string): string => fieldText(id).trim();

/** "0" through the driver, "1" in the printer's own letters, "2" dot by dot. */
export const chosenMode = (): string => (window.escposSupported?.() && directField('escposMode')) || '0';

/** What the window shows now, saved or not. */
export function chosen() {
  const whole = (id: Control) => Number.parseInt(control(id).value, 10) || 0;
  return {
    printer_name: control('printerSelect').value,
    paper_width: whole('paperWidthSelect') || 58,
    left_padding: whole('printerLeftPadding'),
    right_padding: whole('printerRightPadding'),
  };
}
