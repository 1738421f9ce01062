/** A whole receipt dot by dot: Kazakh letters and ₸ come out as they are, whatever tables the printer has. */
import { CMD, type Ending, ending, joinBytes } from '../../../../../printing/escpos/commands.ts';
import type { Line } from '../../../../../receipts/blocks.ts';
import { _rsLayout } from './dress.ts';
import { _rsEnsureFont } from './font.ts';
import { _rsGeom } from './geometry.ts';
import { createPainter } from './painter.ts';
import { qrRows } from './qr.ts';
import { inSlices, nextTask } from './slices.ts';

/** Lines that are gathered before they are cut into bands. */
const _RS_CHUNK = 100;
/** Rows of dots in one command: a cheap printer has little memory. */
const _RS_BAND = 200;

export async function escposBuildRasterBytes(
  doc: Line[] | null | undefined,
  options: Ending & { paperWidth?: unknown; font?: unknown } = {},
): Promise<{ bytes: Uint8Array; cols: number; dots: number; rows: number }> {
  // The caller has just finished a sale, and its task is long enough.
  await nextTask();
  await _rsEnsureFont();
  const letKeysIn = inSlices();
  const geometry = _rsGeom(options.paperWidth, options.font);
  const { stride, cols, dots } = geometry;
  const paint = createPainter(geometry);
  const parts: ArrayLike<number>[] = [CMD.init];
  const gathered: Uint8Array[] = [];
  let rows = 0;

  function addBands(picture = joinBytes(gathered.splice(0))): void {
    for (let at = 0; at < picture.length; at += _RS_BAND * stride) {
      const band = picture.subarray(at, at + _RS_BAND * stride);
      parts.push(CMD.band(stride, band.length / stride), band);
    }
    rows += picture.length / stride;
  }

  for (const item of _rsLayout(doc ?? [], cols)) {
    await letKeysIn();
    if ('raw' in item) {
      addBands();
      parts.push(item.raw);
    } else if ('qr' in item) {
      addBands();
      // The longest step of all gets a slice of its own.
      await nextTask();
      try {
        addBands(qrRows(item.qr, geometry));
      } catch (error) {
        console.warn('QR картинкой не вышел, рисует принтер:', error);
        parts.push(item.native);
      }
    } else if (gathered.push(paint(item)) === _RS_CHUNK) addBands();
  }
  addBands();
  await letKeysIn();
  return { bytes: joinBytes([...parts, ending(options)]), cols, dots, rows };
}
