import type { ChosenComponent } from '../../../../records/product.ts';
import { make } from '../../../lib/elements.ts';
import { smallIcon } from '../../lib/parts.ts';
import { markBadgeHtml } from './mark-badge.ts';
import type { Row } from './row.ts';

/** The line under a name: promotion, fee, missing price, ban, bundle parts, marking code. */
export function rowNotes({ promo, fee, problem, bannedUntil, components, mark }: Row): HTMLElement[] {
  const notes: (HTMLElement | null)[] = [];
  if (promo) notes.push(note('', 'tag', `Акция −${promo.percent}%`, `Акция: ${promo.name}`));
  if (fee) {
    const percent = `+${withComma(fee.percent)}%`;
    notes.push(note('', 'hand-coins', percent, `${fee.name}: ${percent} к сумме чека`));
  }
  if (problem) {
    const hint = 'Установите цену через «Изменить цену» или удалите позицию';
    notes.push(note('error', 'triangle-alert', 'цена не задана', hint));
  }
  if (bannedUntil) notes.push(note('error', 'clock', `продажа запрещена до ${bannedUntil}`));
  if (components.length > 0) notes.push(bundleNote(components));
  notes.push(markBadgeHtml(mark));
  const shown = notes.filter((element) => element !== null);
  return shown.length > 0 ? [make('div', { className: 'cart-marks' }, ...shown)] : [];
}

function note(kind: string, picture: string, text: string, title = ''): HTMLElement {
  return make(
    'span',
    { className: `cart-mark ${kind}`.trim(), title },
    smallIcon(picture),
    make('span', {}, text),
  );
}

/** "2× Кофе, Печенье" with a gift sign after what is free. */
function bundleNote(components: ChosenComponent[]): HTMLElement {
  const parts = components.flatMap(({ quantity, name, bonus }, at) => [
    `${at > 0 ? ', ' : ''}${quantity > 1 ? `${quantity}× ` : ''}${name ?? ''}`,
    ...(bonus ? [' ', smallIcon('gift')] : []),
  ]);
  return make('span', { className: 'cart-mark' }, smallIcon('package'), make('span', {}, ...parts));
}

/** 2.5 → "2,5" */
export function withComma(percent: number): string {
  return String(percent).replace('.', ',');
}
