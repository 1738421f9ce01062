import { make } from '../../../../lib/elements.ts';
import { find } from '../../../lib/dom.ts';

export const FAMILY = 'WKReceiptMono';

const STYLE_ID = 'wkReceiptFontFace';
const SAMPLE = 'АқҒ₸1';

let _rsFontPromise: Promise<void> | undefined;

/** Another font would not fit the cells, and may lack the Kazakh letters. After a failure the next receipt tries again. */
export function _rsEnsureFont(): Promise<void> {
  _rsFontPromise ??= load().catch(() => {
    _rsFontPromise = undefined;
    throw new Error('шрифт чека не загрузился');
  });
  return _rsFontPromise;
}

async function load(): Promise<void> {
  const faces = window.WK_RECEIPT_FONT_CSS;
  if (faces && !find(STYLE_ID)) document.head.append(make('style', { id: STYLE_ID }, faces));
  const loaded = await Promise.all(
    [400, 700].map((weight) => document.fonts.load(`${weight} 20px ${FAMILY}`, SAMPLE)),
  );
  // Not `fonts.check`: it says yes for a family that doesn't exist.
  if (loaded.some((found) => found.length === 0)) throw new Error('No such face');
}
