/**
 * The picture of a paper in black and white. Each byte of `rows` holds eight dots, the leftmost
 * in the highest bit; 1 is black.
 */
export interface Picture {
  /** In dots; a multiple of 8. */
  width: number;
  height: number;
  rows: Uint8Array;
  dpi: number;
}

/** Eight dots per millimetre, as in nearly all receipt printers. Their drivers report 203 dots per inch. */
export const TAPE_DPI = 203.2;

export const dotsToMillimetres = (dots: number, dpi: number) => (dots / dpi) * 25.4;

/**
 * The resolution in which a picture is drawn for a printer with this resolution. It is at most 600 dots per
 * inch, because nobody sees more on a receipt. If the printer's resolution is unknown, it is `TAPE_DPI`.
 */
export function drawingDpi(printerDpi: number): number {
  if (!(printerDpi >= 100) || Math.abs(printerDpi - TAPE_DPI) < 1) return TAPE_DPI;
  return printerDpi / Math.ceil(printerDpi / 600);
}

/**
 * The columns with black dots, in whole bytes: `from` is the first column, `to` is
 * the column after the last one.
 */
export function inkColumns({ width, rows }: Picture): { from: number; to: number } {
  const stride = width / 8;
  const inked = new Uint8Array(stride);
  for (let at = 0; at < rows.length; at++) inked[at % stride]! |= rows[at]!;
  return { from: Math.max(0, inked.findIndex(Boolean)) * 8, to: (inked.findLastIndex(Boolean) + 1) * 8 };
}
