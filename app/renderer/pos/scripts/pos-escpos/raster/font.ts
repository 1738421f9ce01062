import { makeElement } from '../../../../lib/elements.ts';
import { findById } from '../../../lib/dom.ts';

export const FONT_FAMILY = 'WKReceiptMono';

const STYLE_ID = 'wkReceiptFontFace';
const SAMPLE_TEXT = 'АқҒ₸1';

let _rsFontPromise: Promise<void> | undefined;

/** Another font would not fit the cells, and may lack the Kazakh letters. After a failure the next receipt tries again. */
export function _rsEnsureFont(): Promise<void> {
  _rsFontPromise ??= loadFont().catch(() => {
    _rsFontPromise = undefined;
    throw new Error('шрифт чека не загрузился');
  });
  return _rsFontPromise;
}

async function loadFont(): Promise<void> {
  const fontFaceCss = window.WK_RECEIPT_FONT_CSS;
  if (fontFaceCss && !findById(STYLE_ID))
    document.head.append(makeElement('style', { id: STYLE_ID }, fontFaceCss));
  const loadedFaces = await Promise.all(
    [400, 700].map((weight) => document.fonts.load(`${weight} 20px ${FONT_FAMILY}`, SAMPLE_TEXT)),
  );
  // Not `fonts.check`: it says yes for a family that doesn't exist.
  if (loadedFaces.some((faces) => faces.length === 0)) throw new Error('No such face');
}
