/**
 * Test sheets that show the printer's character tables. The page makes them, because new pages reach the
 * tills without a new program.
 */
import { buildChineseSheet } from '../../../../printing/escpos/chinese-sheet.ts';
import { addTablesInBothFonts } from '../../../../printing/escpos/codepage-sheets.ts';
import type { EscposSheet } from '../../../../printing/escpos/doc.ts';
import { buildProbeSheet, type ProbeOptions } from '../../../../printing/escpos/probe-sheet.ts';

const renameBufferToBytes = ({ buffer, ...replaced }: EscposSheet) => ({ bytes: buffer, ...replaced });

export const escposBuildProbeBytes = (options?: ProbeOptions) =>
  renameBufferToBytes(buildProbeSheet(options, addTablesInBothFonts));
export const escposBuildChineseProbeBytes = (options?: ProbeOptions) =>
  renameBufferToBytes(buildChineseSheet(options));
