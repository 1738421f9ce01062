/**
 * A barcode is whole a moment before the scanner's Enter. Asked for then, its product is there when Enter comes, and
 * the line is drawn together with the emptied field instead of one frame of the screen later.
 */
import type { ProductRow } from '../../../../records/product.ts';
import { hasBarcodeFormat, hasValidCheckDigit } from '../../lib/barcode.ts';
import { SCANNER_KEY_MS } from '../../lib/keys.ts';
import { keyRun } from '../pos-keys/index.ts';
import { looksLocallyFirst } from './local-first.ts';

/** Enter follows at once; what is older may be a price from before a sync. */
const MAX_ANSWER_AGE_MS = 100;

const askHostForProduct = (barcode: string) => window.DesktopBridge!.getProductByBarcodeOffline!(barcode);

let earlyLookup: { barcode: string; at: number; answer: ReturnType<typeof askHostForProduct> } | undefined;

/** With every character. Only this computer is asked: nobody else hears of a code that was none. */
export function startEarlyLookup(): void {
  const barcode = keyRun(SCANNER_KEY_MS).textByKeyPosition;
  if (!hasBarcodeFormat(barcode) || !hasValidCheckDigit(barcode) || !looksLocallyFirst()) return;
  earlyLookup = { barcode, at: performance.now(), answer: askHostForProduct(barcode) };
  // Whoever takes the answer deals with its failure.
  earlyLookup.answer.catch(() => undefined);
}

/** The host sends the product along with a code that came by the cable. */
export function keepEarlyProduct(barcode: string, product: ProductRow | null): void {
  earlyLookup = { barcode, at: performance.now(), answer: Promise.resolve({ success: true, product }) };
}

export function askLocalCatalogue(barcode: string): ReturnType<typeof askHostForProduct> {
  const early = earlyLookup;
  earlyLookup = undefined;
  const isUsable = early?.barcode === barcode && performance.now() - early.at < MAX_ANSWER_AGE_MS;
  return isUsable ? early.answer : askHostForProduct(barcode);
}
