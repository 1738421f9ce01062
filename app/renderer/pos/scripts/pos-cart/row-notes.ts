/*
 * Collects the small notes of one row as elements, using only the prepared row content and not the
 * receipt line itself. Each condition adds its note in turn, so the order of the checks is the
 * order on the screen. The result is either an empty array or a single wrapper that holds all the
 * notes, ready to be spread into the row.
 */
import type { ChosenComponent } from '../../../../records/product.ts';
import { makeElement } from '../../../lib/elements.ts';
import { smallIcon } from '../../lib/small-elements.ts';
import { markBadgeHtml } from './mark-badge.ts';
import type { RowContent } from './row.ts';

/** The notes under a product's name: promotion, fee, missing price, ban, bundle parts, marking code. */
export function rowNotes({
  promo,
  fee,
  lacksPrice,
  bannedUntil,
  components,
  mark,
}: RowContent): HTMLElement[] {
  const notes: (HTMLElement | null)[] = [];
  if (promo) notes.push(noteElement('', 'tag', `Акция −${promo.percent}%`, `Акция: ${promo.name}`));
  if (fee) {
    const percent = `+${withDecimalComma(fee.percent)}%`;
    notes.push(noteElement('', 'hand-coins', percent, `${fee.name}: ${percent} к сумме чека`));
  }
  if (lacksPrice) {
    const hint = 'Установите цену через «Изменить цену» или удалите позицию';
    notes.push(noteElement('error', 'triangle-alert', 'цена не задана', hint));
  }
  if (bannedUntil) notes.push(noteElement('error', 'clock', `продажа запрещена до ${bannedUntil}`));
  if (components.length > 0) notes.push(bundleNote(components));
  notes.push(markBadgeHtml(mark));
  // The mark badge may be null. Without any note there must be no wrapper either, because the row
  // takes a non-empty result as the sign that it has notes.
  const noteElements = notes.filter((element) => element !== null);
  return noteElements.length > 0 ? [makeElement('div', { className: 'cart-marks' }, ...noteElements)] : [];
}

function noteElement(kind: string, picture: string, text: string, title = ''): HTMLElement {
  return makeElement(
    'span',
    { className: `cart-mark ${kind}`.trim(), title },
    smallIcon(picture),
    makeElement('span', {}, text),
  );
}

/** "2× Кофе, Печенье", with a gift sign after each free part. */
function bundleNote(components: ChosenComponent[]): HTMLElement {
  // The comma belongs to the part that follows it, and a quantity of 1 is not written: 2 Кофе and
  // 1 free Печенье give "2× Кофе", ", Печенье", a space and the gift icon.
  const parts = components.flatMap(({ quantity, name, bonus }, at) => [
    `${at > 0 ? ', ' : ''}${quantity > 1 ? `${quantity}× ` : ''}${name ?? ''}`,
    ...(bonus ? [' ', smallIcon('gift')] : []),
  ]);
  return makeElement(
    'span',
    { className: 'cart-mark' },
    smallIcon('package'),
    makeElement('span', {}, ...parts),
  );
}

/** 2.5 → "2,5" */
export function withDecimalComma(percent: number): string {
  // Replacing the first point is enough, because a number's text has at most one.
  return String(percent).replace('.', ',');
}
