import qrcode from 'qrcode-generator';
import { QR_SERVICE } from './addresses.ts';

/** The address of a QR picture about `sizePx` wide. Drawn here, so that a till without the internet prints it. */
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

/** The smallest symbol of level M for this text. Throws when none holds it. */
export function createQrCode(content: string): ReturnType<typeof qrcode> {
  const code = qrcode(0, 'M');
  // The encoder takes the low byte of each character.
  code.addData(String.fromCharCode(...new TextEncoder().encode(content)), 'Byte');
  code.make();
  return code;
}

/** As a drawing: packing pixels would hold up the next customer. The white tape is its quiet zone. */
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
