/** What a paper shows: rows of dots, eight to a byte, the leftmost in the highest bit; 1 is black. */
export interface Picture {
  /** A multiple of 8. */
  width: number;
  height: number;
  rows: Uint8Array;
  dpi: number;
}

/** Eight dots a millimetre, as nearly all receipt printers have. Their drivers call it 203. */
export const TAPE_DPI = 203.2;

export const dotsToMillimetres = (dots: number, dpi: number) => (dots / dpi) * 25.4;

/** The resolution to draw at for a printer that names this one. A finer one than 600 nobody sees on a receipt. */
export function drawingDpi(printerDpi: number): number {
  if (!(printerDpi >= 100) || Math.abs(printerDpi - TAPE_DPI) < 1) return TAPE_DPI;
  return printerDpi / Math.ceil(printerDpi / 600);
}

/** From the first to behind the last column with ink, to whole bytes. */
export function inkColumns({ width, rows }: Picture): { from: number; to: number } {
  const stride = width / 8;
  const inked = new Uint8Array(stride);
  for (let at = 0; at < rows.length; at++) inked[at % stride]! |= rows[at]!;
  return { from: Math.max(0, inked.findIndex(Boolean)) * 8, to: (inked.findLastIndex(Boolean) + 1) * 8 };
}
