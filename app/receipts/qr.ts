import qrcode from 'qrcode-generator';
import { QR_SERVICE } from './addresses.ts';

/**
 * Returns the address of a QR code picture that is about `sizePx` wide. The till draws the picture itself, so
 * that it can print it without the internet.
 */
export function _receiptQrSrc(data: unknown, sizePx?: number): string {
  const content = String(data ?? '');
  const size = sizePx || 120;
  try {
    if (content) return qrCodeToDataUrl(createQrCode(content), size);
  } catch (error) {
    console.warn('[QR] not drawn:', error);
  }
  return `${QR_SERVICE}/v1/create-qr-code/?size=${size}x${size}&data=${encodeURIComponent(content.toWellFormed())}`;
}

/** Makes the smallest QR code for this text, with error correction M. Throws if the text is too long. */
export function createQrCode(content: string): ReturnType<typeof qrcode> {
  const code = qrcode(0, 'M');
  // The encoder uses only the low byte of each character, so it gets the text as UTF-8 bytes.
  code.addData(String.fromCharCode(...new TextEncoder().encode(content)), 'Byte');
  code.make();
  return code;
}

/**
 * Makes an SVG drawing. A picture made of pixels would take longer, and the next customer would have to wait.
 * A QR code needs a white border, but the paper around it is white already.
 */
function qrCodeToDataUrl(code: ReturnType<typeof qrcode>, size: number): string {
  const modules = code.getModuleCount();
  const side = modules * Math.max(1, Math.round(size / modules));
  let darkModules = '';
  for (let y = 0; y < modules; y++) {
    for (let x = 0; x < modules; x++) if (code.isDark(y, x)) darkModules += `M${x} ${y}h1v1h-1z`;
  }
  const svgAttributes = `width="${side}" height="${side}" viewBox="0 0 ${modules} ${modules}" shape-rendering="crispEdges"`;
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" ${svgAttributes}><path d="${darkModules}"/></svg>`;
  return `data:image/svg+xml;base64,${btoa(svg)}`;
}
