import qrcode from 'qrcode-generator';
import { QR_SERVICE } from './addresses.ts';

/** The address of a QR picture about `sizePx` wide. Drawn here, so that a till without the internet prints it. */
export function _receiptQrSrc(data: unknown, sizePx?: number): string {
  const content = String(data ?? '');
  const size = sizePx || 120;
  try {
    if (content) {
      const code = qrCodeOf(content);
      // The white tape is its quiet zone.
      return code.createDataURL(Math.max(1, Math.round(size / code.getModuleCount())), 0);
    }
  } catch (error) {
    console.warn('[QR] not drawn:', error);
  }
  return `${QR_SERVICE}/v1/create-qr-code/?size=${size}x${size}&data=${encodeURIComponent(content.toWellFormed())}`;
}

/** The smallest symbol of level M for this text. Throws when none holds it. */
export function qrCodeOf(content: string): ReturnType<typeof qrcode> {
  const code = qrcode(0, 'M');
  // The encoder takes the low byte of each character.
  code.addData(String.fromCharCode(...new TextEncoder().encode(content)), 'Byte');
  code.make();
  return code;
}
