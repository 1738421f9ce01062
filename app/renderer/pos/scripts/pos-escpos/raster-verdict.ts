import {
  escposLooksNotReceipt,
  escposWidthHint,
  looksLikeReceiptPrinter,
} from '../../../../printing/escpos/printer-models.ts';
import type { CensusPrinter } from '../../../../printing/records.ts';

export interface RasterVerdict {
  ok: boolean;
  why: string;
  /** The reason may disappear by itself, so the till will check the printer again. */
  retry?: true;
}

/**
 * Checks that a printer is certainly a receipt printer. Any other printer would print garbage,
 * while its queue reports success and the till can't see the paper. `cmd` contains the languages
 * that the printer reports.
 */
export function escposRasterVerdict(
  name: string,
  info: Partial<CensusPrinter> | null | undefined,
  cmd?: string,
  paperWidth?: number,
): RasterVerdict {
  const refusePermanently = (why: string) => ({ ok: false, why });
  const refuseForNow = (why: string) => ({ ok: false, why, retry: true as const });
  if (!name) return refuseForNow('no_printer');
  if (!info) return refuseForNow('not_found');
  if (info.virtual) return refusePermanently('virtual');
  if (name.startsWith('\\\\')) return refusePermanently('share');
  if (!/usb|^lpt/i.test(info.port ?? '')) return refusePermanently('port');
  if (escposLooksNotReceipt(name, info.driver)) return refusePermanently('not_receipt');
  if (cmd && !/esc|epson|pos|star/i.test(cmd)) return refusePermanently('cmd');
  if (!looksLikeReceiptPrinter(name, info.driver)) return refusePermanently('unknown_model');
  // If the picture is wider than the paper, its right edge is cut off, and with it the sums.
  const namedWidth = escposWidthHint(`${name} ${info.driver ?? ''}`);
  if (namedWidth && paperWidth && namedWidth !== Number(paperWidth)) return refuseForNow('width');
  return { ok: true, why: 'receipt' };
}
