import type { Host } from '../../host.ts';
import { pause } from '../../pause.ts';
import type { ScannerCode } from './records.ts';

/**
 * A busy database must not delay the code. After this time the code is sent without a product, and the page
 * searches the product itself.
 */
const LOOKUP_LIMIT_MS = 10;

/**
 * Adds the product to a scanned code. Otherwise the page would have to ask the host for it, and the line
 * would appear later than with a keyboard scanner.
 */
export async function addProductToScan(database: Host['database'], scan: ScannerCode): Promise<ScannerCode> {
  if (!/^\d{8,14}$/.test(scan.code)) return scan;
  const findProduct = async () => database.getProductByBarcode(scan.code);
  const product = await Promise.race([findProduct().catch(() => undefined), pause(LOOKUP_LIMIT_MS)]);
  return product === undefined ? scan : { ...scan, product };
}
