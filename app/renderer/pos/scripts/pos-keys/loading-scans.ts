/**
 * While the page loads, nothing handles the Enter of a scan, so the next code would be added to the last one
 * in the search field. Therefore complete codes are kept here until the search can look them up.
 */
import { chooseScannedCode, decodeKazakhDigits, isProductCode } from '../../lib/barcode.ts';
import { searchField } from '../../lib/fields.ts';
import { consumeEvent } from '../../lib/keys.ts';
import { withoutSeparators } from '../../lib/mark-code.ts';
import { keyRun, noteKey } from './key-run.ts';
import { isScanSpeed } from './scanner.ts';

let scans: { code: string; at: number }[] = [];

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
  // Only the field has the separators of a marking code, and what was typed before this script was loaded.
  const code = withoutSeparators(text) === typed ? text : chooseScannedCode(text, typed);
  if (!isProductCode(code) && !(code === text && isScanSpeed(code))) return;
  consumeEvent(event);
  scans.push({ code: decodeKazakhDigits(code), at: event.timeStamp });
  if (text.endsWith(code)) searchField()!.value = text.slice(0, -code.length);
}

/** Returns the kept codes, and when each one was complete. */
export function takeScansOfLoading(): typeof scans {
  const kept = scans;
  scans = [];
  return kept;
}
