/** Printing past the driver. */
import './start.ts';

export {
  escposGuessCodepage,
  escposLooksNotReceipt,
  escposWidthHint,
} from '../../../../printing/escpos/models.ts';
export { getOfdName as escposOfdName } from '../../../../receipts/operators.ts';
export {
  fitLine as escposFitOfdLine,
  isRuler as escposIsRuler,
  readyFont as escposWebkassaFont,
} from '../../../../receipts/ready.ts';
export { formatMoney as escposMoney, getUnitBilingual as escposUnit } from '../../../../receipts/words.ts';
export { charsPerLine as escposLineWidth, wrapPlain as escposWrapPlain } from '../../../../receipts/wrap.ts';
export { escposBytesToBase64 } from '../../lib/base64.ts';
export { escposPayHasCash } from '../../lib/papers.ts';
export { escposAutoRaster } from './auto-raster.ts';
export * from './documents.ts';
export * from './modes.ts';
export * from './paths.ts';
export * from './probes.ts';
export { escposBuildRasterBytes } from './raster/build.ts';
export { escposRasterVerdict } from './verdict.ts';
