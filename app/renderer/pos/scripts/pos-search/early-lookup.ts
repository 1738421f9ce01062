/**
 * The last digit of a barcode comes a moment before the scanner's Enter. The local database is asked at this
 * digit, so the product is there when Enter comes. Otherwise the line would appear one frame after the field
 * is empty.
 */
import type { ProductRow } from '../../../../records/product.ts';
import { hasBarcodeFormat, hasValidCheckDigit } from '../../lib/barcode.ts';
import { SCANNER_KEY_MS } from '../../lib/keys.ts';
import { keyRun } from '../pos-keys/index.ts';
import { isLocalDatabaseFirst } from './local-first.ts';

/**
 * A scanner sends Enter right after the last digit. An older answer is not used, because it may contain a
 * price from before a sync.
 */
const MAX_ANSWER_AGE_MS = 100;

const askHostForProduct = (barcode: string) => window.DesktopBridge!.getProductByBarcodeOffline!(barcode);

let earlyLookup: { barcode: string; at: number; answer: ReturnType<typeof askHostForProduct> } | undefined;

/**
 * Call this after every typed character. The digits may be only the beginning of a longer code, so only the
 * local database is asked.
 */
export function startEarlyLookup(): void {
  const barcode = keyRun(SCANNER_KEY_MS).textByKeyPosition;
  if (!hasBarcodeFormat(barcode) || !hasValidCheckDigit(barcode) || !isLocalDatabaseFirst()) return;
  earlyLookup = { barcode, at: performance.now(), answer: askHostForProduct(barcode) };
  // The function that uses this answer also handles its failure.
  earlyLookup.answer.catch(() => undefined);
}

/** If a scanner sends its codes through a serial port, the host sends the product together with the code. */
export function keepEarlyProduct(barcode: string, product: ProductRow | null): void {
  earlyLookup = { barcode, at: performance.now(), answer: Promise.resolve({ success: true, product }) };
}

export function askLocalCatalogue(barcode: string): ReturnType<typeof askHostForProduct> {
  const early = earlyLookup;
  earlyLookup = undefined;
  const isUsable = early?.barcode === barcode && performance.now() - early.at < MAX_ANSWER_AGE_MS;
  return isUsable ? early.answer : askHostForProduct(barcode);
}
