import type { Host } from '../../host.ts';
import { pause } from '../../pause.ts';
import type { ScannerCode } from './records.ts';

/** A busy database must not hold up the code: the page then asks by itself. */
const LOOKUP_LIMIT_MS = 10;

/**
 * The page looks up every code that it gets. With its product beside it the question and the answer need not pass the
 * browser, and the line is drawn as soon as that of a scanner that types.
 */
export async function addProductToScan(database: Host['database'], scan: ScannerCode): Promise<ScannerCode> {
  if (!/^\d{8,14}$/.test(scan.code)) return scan;
  const findProduct = async () => database.getProductByBarcode(scan.code);
  const product = await Promise.race([findProduct().catch(() => undefined), pause(LOOKUP_LIMIT_MS)]);
  return product === undefined ? scan : { ...scan, product };
}
