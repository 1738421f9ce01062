import { makeElement } from '../../../../lib/elements.ts';
import { findById } from '../../../lib/dom.ts';

export const FONT_FAMILY = 'WKReceiptMono';

const STYLE_ID = 'wkReceiptFontFace';
const SAMPLE_TEXT = 'АқҒ₸1';

let _rsFontPromise: Promise<void> | undefined;

/**
 * Loads the font of the papers, or throws. Letters of another font would not fit into their cells, and Kazakh
 * letters may be missing. After a failure the next paper tries again.
 */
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
  // `document.fonts.check` doesn't help here: it returns true for a font that doesn't exist.
  if (loadedFaces.some((faces) => faces.length === 0)) throw new Error('No such face');
}
