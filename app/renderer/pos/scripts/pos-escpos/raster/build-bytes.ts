/**
 * Draws a whole paper as a picture. So Kazakh letters and ₸ are right, whatever
 * character tables the printer has.
 */
import {
  CMD,
  type EndingOptions,
  endingCommands,
  joinBytes,
} from '../../../../../printing/escpos/commands.ts';
import type { PaperLine } from '../../../../../receipts/blocks.ts';
import { _rsEnsureFont } from './font.ts';
import { _rsGeom } from './geometry.ts';
import { createPainter } from './painter.ts';
import { _rsLayout } from './paper-layout.ts';
import { drawQrCode } from './qr.ts';
import { createInputYield, waitForNextTask } from './yield-to-input.ts';

/** This many painted lines are collected before they are cut into bands. */
const _RS_CHUNK = 100;
/** Rows of dots in one command. Cheap printers have little memory. */
const _RS_BAND = 200;

export async function escposBuildRasterBytes(
  doc: PaperLine[] | null | undefined,
  options: EndingOptions & { paperWidth?: unknown; font?: unknown } = {},
): Promise<{ bytes: Uint8Array; cols: number; dots: number; rows: number }> {
  // Start a new task. The caller has just finished a sale, and its own task has already
  // blocked the page for a while.
  await waitForNextTask();
  await _rsEnsureFont();
  const yieldToInput = createInputYield();
  const geometry = _rsGeom(options.paperWidth, options.font);
  const { stride, cols, dots } = geometry;
  const paintItem = createPainter(geometry);
  const parts: ArrayLike<number>[] = [CMD.init];
  const waitingRows: Uint8Array[] = [];
  let rows = 0;

  function addBands(picture = joinBytes(waitingRows.splice(0))): void {
    for (let at = 0; at < picture.length; at += _RS_BAND * stride) {
      const band = picture.subarray(at, at + _RS_BAND * stride);
      parts.push(CMD.band(stride, band.length / stride), band);
    }
    rows += picture.length / stride;
  }

  for (const item of _rsLayout(doc ?? [], cols)) {
    await yieldToInput();
    if ('raw' in item) {
      addBands();
      parts.push(item.raw);
    } else if ('qr' in item) {
      addBands();
      // Drawing a QR code is the longest step, so it starts in a new task.
      await waitForNextTask();
      try {
        addBands(drawQrCode(item.qr, geometry));
      } catch (error) {
        console.warn('QR картинкой не вышел, рисует принтер:', error);
        parts.push(item.native);
      }
    } else if (waitingRows.push(paintItem(item)) === _RS_CHUNK) addBands();
  }
  addBands();
  await yieldToInput();
  return { bytes: joinBytes([...parts, endingCommands(options)]), cols, dots, rows };
}
