import { escposAutoRaster } from './auto-raster.ts';
import { escposRasterEnabled } from './print-options.ts';
import { escposBuildRasterBytes } from './raster/build-bytes.ts';

/** By then the printer's settings should be loaded. */
const START_DELAY_MS = 6000;

window.addEventListener('load', () =>
  setTimeout(() => escposAutoRaster().then(warmUpQrEncoder), START_DELAY_MS),
);

/**
 * The first QR code after a start takes so long that typed keys would wait. So the till first draws some
 * small codes that nobody needs. After them the encoder is fast.
 */
function warmUpQrEncoder(): void {
  if (!escposRasterEnabled()) return;
  const codes = [1, 20, 40, 60].map((length) => ({ t: 'qr' as const, v: '1'.repeat(length) }));
  // If this fails, the cashier gets the error when a receipt is printed.
  escposBuildRasterBytes([{ t: 'text', v: '1' }, { t: 'text', v: '1', bold: true }, ...codes]).catch(
    () => {},
  );
}
