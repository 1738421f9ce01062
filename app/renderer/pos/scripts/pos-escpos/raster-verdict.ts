import {
  escposLooksNotReceipt,
  escposWidthHint,
  looksLikeReceiptPrinter,
} from '../../../../printing/escpos/printer-models.ts';
import type { CensusPrinter } from '../../../../printing/records.ts';

export interface RasterVerdict {
  ok: boolean;
  why: string;
  /** The reason may pass by itself. */
  retry?: true;
}

/**
 * The till can't see its paper, and any other kind of printer makes garbage of a receipt's dots while the queue
 * reports success. So only what is clearly a receipt printer passes. `cmd` are the languages that it names itself.
 */
export function escposRasterVerdict(
  name: string,
  info: Partial<CensusPrinter> | null | undefined,
  cmd?: string,
  paperWidth?: number,
): RasterVerdict {
  const refuseForGood = (why: string) => ({ ok: false, why });
  const refuseForNow = (why: string) => ({ ok: false, why, retry: true as const });
  if (!name) return refuseForNow('no_printer');
  if (!info) return refuseForNow('not_found');
  if (info.virtual) return refuseForGood('virtual');
  if (name.startsWith('\\\\')) return refuseForGood('share');
  if (!/usb|^lpt/i.test(info.port ?? '')) return refuseForGood('port');
  if (escposLooksNotReceipt(name, info.driver)) return refuseForGood('not_receipt');
  if (cmd && !/esc|epson|pos|star/i.test(cmd)) return refuseForGood('cmd');
  if (!looksLikeReceiptPrinter(name, info.driver)) return refuseForGood('unknown_model');
  // A picture for the wider tape would lose its right edge, where the sums stand.
  const namedWidth = escposWidthHint(`${name} ${info.driver ?? ''}`);
  if (namedWidth && paperWidth && namedWidth !== Number(paperWidth)) return refuseForNow('width');
  return { ok: true, why: 'receipt' };
}
