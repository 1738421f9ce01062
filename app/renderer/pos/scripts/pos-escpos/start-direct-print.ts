import { escposAutoRaster } from './auto-raster.ts';
import { escposRasterEnabled } from './print-options.ts';
import { escposBuildRasterBytes } from './raster/build-bytes.ts';

/** By then the printer's settings are known. */
const START_DELAY_MS = 6000;

window.addEventListener('load', () =>
  setTimeout(() => escposAutoRaster().then(warmUpQrEncoder), START_DELAY_MS),
);

/** The first QR code of a page takes longer than a key may wait. Small ones, growing, get the encoder up to speed. */
function warmUpQrEncoder(): void {
  if (!escposRasterEnabled()) return;
  const codes = [1, 20, 40, 60].map((length) => ({ t: 'qr' as const, v: '1'.repeat(length) }));
  // A failure is told when a receipt meets it.
  escposBuildRasterBytes([{ t: 'text', v: '1' }, { t: 'text', v: '1', bold: true }, ...codes]).catch(
    () => {},
  );
}
