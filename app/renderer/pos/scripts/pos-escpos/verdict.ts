import {
  escposLooksNotReceipt,
  escposWidthHint,
  looksLikeReceipt,
} from '../../../../printing/escpos/models.ts';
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
  const never = (why: string) => ({ ok: false, why });
  const later = (why: string) => ({ ok: false, why, retry: true as const });
  if (!name) return later('no_printer');
  if (!info) return later('not_found');
  if (info.virtual) return never('virtual');
  if (name.startsWith('\\\\')) return never('share');
  if (!/usb|^lpt/i.test(info.port ?? '')) return never('port');
  if (escposLooksNotReceipt(name, info.driver)) return never('not_receipt');
  if (cmd && !/esc|epson|pos|star/i.test(cmd)) return never('cmd');
  if (!looksLikeReceipt(name, info.driver)) return never('unknown_model');
  // A picture for the wider tape would lose its right edge, where the sums stand.
  const width = escposWidthHint(`${name} ${info.driver ?? ''}`);
  if (width && paperWidth && width !== Number(paperWidth)) return later('width');
  return { ok: true, why: 'receipt' };
}
