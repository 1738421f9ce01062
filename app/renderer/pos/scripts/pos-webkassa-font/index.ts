/**
 * The font of all papers. It is part of their styles, so that printing needs neither an installed font nor
 * the network. It is IBM Plex Mono with its hinting, reduced to ASCII, the Russian and Kazakh letters, ₸ and
 * common signs. Every letter is 0.6 em wide.
 */
import bold from './receipt-mono-bold.woff2';
import regular from './receipt-mono-regular.woff2';

const createFontFaceCss = (weight: number, base64: string) =>
  `@font-face { font-family: 'WKReceiptMono'; font-style: normal; font-weight: ${weight};
  src: url(data:font/woff2;base64,${base64}) format('woff2'); }\n`;

Object.assign(globalThis, {
  WK_RECEIPT_FONT_CSS: createFontFaceCss(400, regular) + createFontFaceCss(700, bold),
});
