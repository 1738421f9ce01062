import { qrCodeOf } from '../../../../../receipts/qr.ts';
import type { Geometry } from './geometry.ts';

/** Modules of white on every side. */
const QUIET = 4;

/** The code as rows of dots: a printer in its Chinese mode skips the command for it. Throws where none fits. */
export function qrRows(data: string, { dots, stride }: Geometry): Uint8Array {
  const code = qrCodeOf(data);
  const count = code.getModuleCount();
  const wanted = Math.round(dots * (dots > 400 ? 0.55 : 0.62));
  const module = Math.min(8, Math.max(3, Math.floor(wanted / (count + 2 * QUIET))));
  const height = (count + 2 * QUIET) * module;
  if (height > dots) throw new Error('QR не влезает в ленту');
  const left = Math.floor((dots - count * module) / 2);
  const rows = new Uint8Array(height * stride);
  for (let down = 0; down < count; down++) {
    const row = new Uint8Array(stride);
    for (let x = 0; x < count * module; x++) {
      if (code.isDark(down, Math.floor(x / module))) row[(left + x) >> 3]! |= 0x80 >> ((left + x) & 7);
    }
    for (let step = 0; step < module; step++) rows.set(row, ((QUIET + down) * module + step) * stride);
  }
  return rows;
}
