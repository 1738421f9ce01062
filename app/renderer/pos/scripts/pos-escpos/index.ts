/** Direct printing, which doesn't need the printer's driver. */
import './start-direct-print.ts';

export {
  escposGuessCodepage,
  escposLooksNotReceipt,
  escposWidthHint,
} from '../../../../printing/escpos/printer-models.ts';
export { formatMoney as escposMoney, getUnitBilingual as escposUnit } from '../../../../receipts/format.ts';
export { getOfdName as escposOfdName } from '../../../../receipts/operators.ts';
export {
  fitLine as escposFitOfdLine,
  isSeparatorText as escposIsRuler,
  readyReceiptFont as escposWebkassaFont,
} from '../../../../receipts/ready.ts';
export { charsPerLine as escposLineWidth, wrapWords as escposWrapPlain } from '../../../../receipts/wrap.ts';
export { escposBytesToBase64 } from '../../lib/base64.ts';
export { escposPayHasCash } from '../../lib/papers.ts';
export { escposAutoRaster } from './auto-raster.ts';
export * from './direct-print.ts';
export * from './documents.ts';
export * from './print-options.ts';
export * from './probe-sheets.ts';
export { escposBuildRasterBytes } from './raster/build-bytes.ts';
export { escposRasterVerdict } from './raster-verdict.ts';
