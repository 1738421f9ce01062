/**
 * Reads marking codes. Telemetry events show where scanners garble them. These events contain the kind and
 * the length of a code, but never its serial number.
 */
import { type MarkCode, readMarkCode } from '../../lib/mark-code.ts';
import { trackEvent } from '../../lib/track-event.ts';

/** The marking code in a scanned text, or null if the text is an ordinary code or a name. */
export function parseDataMatrix(text: string): MarkCode | null {
  const found = readMarkCode(text);
  if (!found) return null;
  const { mark, raw } = found;
  const details = { register: registerName(), type: mark.type, len: mark.fullCode.length };
  if (!mark.markSafe) {
    const left = [...new Set(mark.fullCode)].filter((character) => character.codePointAt(0)! > 127).join('');
    trackEvent('pos.mark.unreadable', { ...details, left });
  } else if (mark.fullCode !== raw) trackEvent('pos.mark.layout_fixed', details);
  return mark;
}

export function trackMarkScanMiss(event: string, mark: MarkCode, extra: Record<string, unknown> = {}): void {
  trackEvent(event, {
    register: registerName(),
    type: mark.type,
    gtin: mark.barcode,
    len: mark.fullCode.length,
    online: isOnline,
    ...extra,
  });
}

export function registerName(): string {
  return window.posScannerRegister ?? '';
}
