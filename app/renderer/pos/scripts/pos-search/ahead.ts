/**
 * A barcode is whole a moment before the scanner's Enter. Asked for then, its product is there when Enter comes, and
 * the line is drawn together with the emptied field instead of one frame of the screen later.
 */
import type { ProductRow } from '../../../../records/product.ts';
import { hasCheckDigit, isWholeBarcode } from '../../lib/barcode.ts';
import { SCANNER_MS } from '../../lib/keys.ts';
import { keyRun } from '../pos-keys/index.ts';
import { looksLocallyFirst } from './local-first.ts';

/** Enter follows at once; what is older may be a price from before a sync. */
const FRESH_MS = 100;

const askHost = (barcode: string) => window.DesktopBridge!.getProductByBarcodeOffline!(barcode);

let ahead: { barcode: string; at: number; answer: ReturnType<typeof askHost> } | undefined;

/** With every character. Only this computer is asked: nobody else hears of a code that was none. */
export function lookAhead(): void {
  const barcode = keyRun(SCANNER_MS).byPlace;
  if (!isWholeBarcode(barcode) || !hasCheckDigit(barcode) || !looksLocallyFirst()) return;
  ahead = { barcode, at: performance.now(), answer: askHost(barcode) };
  // Whoever takes the answer deals with its failure.
  ahead.answer.catch(() => undefined);
}

/** The host sends the product along with a code that came by the cable. */
export function takeAhead(barcode: string, product: ProductRow | null): void {
  ahead = { barcode, at: performance.now(), answer: Promise.resolve({ success: true, product }) };
}

export function askLocally(barcode: string): ReturnType<typeof askHost> {
  const asked = ahead;
  ahead = undefined;
  const isAsked = asked?.barcode === barcode && performance.now() - asked.at < FRESH_MS;
  return isAsked ? asked.answer : askHost(barcode);
}
