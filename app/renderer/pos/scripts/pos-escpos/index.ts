/** Printing past the driver. */
export { getOfdName as escposOfdName } from '../../../../receipts/operators.ts';
export {
  fitLine as escposFitOfdLine,
  isRuler as escposIsRuler,
  readyFont as escposWebkassaFont,
} from '../../../../receipts/ready.ts';
export { formatMoney as escposMoney, getUnitBilingual as escposUnit } from '../../../../receipts/words.ts';
export { charsPerLine as escposLineWidth, wrapPlain as escposWrapPlain } from '../../../../receipts/wrap.ts';
export { escposPayHasCash } from '../../lib/papers.ts';
export * from './documents.ts';
