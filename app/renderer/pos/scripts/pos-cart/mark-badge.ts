/*
 * Turns the marking fields of a receipt line into one badge. A stored code is tested first, so it
 * wins over the unreadable flag; a line with neither gets null, which the caller has to filter
 * out.
 */
import { makeElement } from '../../../lib/elements.ts';
import type { CartLine } from '../../globals.ts';
import { markCodeParts, withoutSeparators } from '../../lib/mark-code.ts';
import { smallIcon } from '../../lib/small-elements.ts';

/** The badge under the name of a line. Null for a line without marking. */
export function markBadgeHtml(line: Pick<CartLine, 'mark_code' | 'mark_unreadable'>): HTMLElement | null {
  if (line.mark_code) {
    const parts = markCodeParts(line.mark_code);
    // A code that can't be split into parts is shown whole, without its separators. Empty serial
    // or check parts are dropped, so no lone " · " is left behind.
    const code = parts
      ? [
          makeElement('b', {}, parts.gtin),
          ...[parts.serial, parts.check].filter(Boolean).map((part) => ` · ${part}`),
        ]
      : [withoutSeparators(line.mark_code)];
    return markBadge('good', 'check', 'DataMatrix', makeElement('span', { className: 'mark-code' }, ...code));
  }
  if (!line.mark_unreadable) return null;
  const text = makeElement('span', {}, 'продаётся без марки');
  return markBadge('warning', 'triangle-alert', 'DataMatrix не прочитан', text);
}

function markBadge(kind: string, icon: string, title: string, text: HTMLElement): HTMLElement {
  const picture = smallIcon(icon);
  return makeElement('span', { className: `cart-mark ${kind}` }, picture, makeElement('b', {}, title), text);
}
