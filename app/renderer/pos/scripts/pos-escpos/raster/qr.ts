import { createQrCode } from '../../../../../receipts/qr.ts';
import type { Geometry } from './geometry.ts';

/** The white border around the code, in modules (the small squares of the code). */
const QUIET_ZONE = 4;

/**
 * Draws a QR code as rows of dots, because a printer in its Chinese mode ignores the command for QR codes.
 * Throws if the code doesn't fit on the paper.
 */
export function drawQrCode(data: string, { dots, stride }: Geometry): Uint8Array {
  const code = createQrCode(data);
  const count = code.getModuleCount();
  const wantedSize = Math.round(dots * (dots > 400 ? 0.55 : 0.62));
  const moduleSize = Math.min(8, Math.max(3, Math.floor(wantedSize / (count + 2 * QUIET_ZONE))));
  const height = (count + 2 * QUIET_ZONE) * moduleSize;
  if (height > dots) throw new Error('QR не влезает в ленту');
  const left = Math.floor((dots - count * moduleSize) / 2);
  const rows = new Uint8Array(height * stride);
  for (let moduleRow = 0; moduleRow < count; moduleRow++) {
    const row = new Uint8Array(stride);
    for (let x = 0; x < count * moduleSize; x++) {
      if (code.isDark(moduleRow, Math.floor(x / moduleSize)))
        row[(left + x) >> 3]! |= 0x80 >> ((left + x) & 7);
    }
    for (let step = 0; step < moduleSize; step++)
      rows.set(row, ((QUIET_ZONE + moduleRow) * moduleSize + step) * stride);
  }
  return rows;
}
