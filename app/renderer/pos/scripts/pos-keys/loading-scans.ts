/**
 * While the page loads, nothing handles the Enter of a scan, so the next code would be added to the last one
 * in the search field. Therefore complete codes are kept here until the page has loaded.
 */
import { chooseScannedCode, decodeKazakhDigits, isProductCode } from '../../lib/barcode.ts';
import { searchField } from '../../lib/fields.ts';
import { consumeEvent } from '../../lib/keys.ts';
import { withoutSeparators } from '../../lib/mark-code.ts';
import { keyRun, noteKey } from './key-run.ts';

let scannedCodes: string[] = [];

export function keepScansWhileLoading(): void {
  document.addEventListener('keydown', keepScan, { capture: true });
  document.addEventListener('DOMContentLoaded', () =>
    document.removeEventListener('keydown', keepScan, { capture: true }),
  );
}

/** Keeps a text only if it is certainly a complete code. A hand may have typed any other text. */
function keepScan(event: KeyboardEvent): void {
  noteKey(event);
  if (event.key !== 'Enter') return;
  const text = searchField()?.value ?? '';
  const typed = keyRun().text;
  // Only the field has the separators of a marking code.
  const code = withoutSeparators(text) === typed ? text : chooseScannedCode(text, typed);
  if (!isProductCode(code)) return;
  consumeEvent(event);
  scannedCodes.push(decodeKazakhDigits(code));
  if (text.endsWith(code)) searchField()!.value = text.slice(0, -code.length);
}

export function takeCodesScannedWhileLoading(): string[] {
  const codes = scannedCodes;
  scannedCodes = [];
  return codes;
}
