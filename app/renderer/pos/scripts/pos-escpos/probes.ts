/** Built by the page, so that a better sheet reaches the tills without a new program. */
import { buildChineseSheet } from '../../../../printing/escpos/chinese-sheet.ts';
import type { Sheet } from '../../../../printing/escpos/doc.ts';
import { buildProbeSheet, type ProbeOptions } from '../../../../printing/escpos/probe-sheet.ts';
import { tablesInBothFonts } from '../../../../printing/escpos/table-sheets.ts';

const asBytes = ({ buffer, ...replaced }: Sheet) => ({ bytes: buffer, ...replaced });

export const escposBuildProbeBytes = (options?: ProbeOptions) =>
  asBytes(buildProbeSheet(options, tablesInBothFonts));
export const escposBuildChineseProbeBytes = (options?: ProbeOptions) => asBytes(buildChineseSheet(options));
