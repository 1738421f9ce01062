import { make } from '../../../lib/elements.ts';
import type { CartLine } from '../../globals.ts';
import { shopRules } from '../../lib/context.ts';
import { find, setShown, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { formatWeight, isWeightUnit } from '../../lib/format.ts';
import { thousandths } from '../../lib/line.ts';
import { limitMessage, packMessage } from '../../lib/line-limits.ts';
import { continued, markOwn } from '../../lib/own-number.ts';
import { isOpen, showWindow } from '../../lib/windows.ts';
import { focusSearchInput, showToast } from '../pos-core/index.ts';
import { defineWindow, isSecondTouch } from '../pos-keys/index.ts';
import { kindOf } from './kinds.ts';

/** A scan behind the window moves the selection, and the late answer to a hold takes earlier lines away. */
let _qtyModalLine: CartLine | undefined;
/** The scales know nothing of the bags before: what they show joins the line. */
let isAdded = false;

defineWindow('qtyModal', {
  close: closeQtyModal,
  // Closing asks for the next weight, which another window may have held up. A bundle may wait below to be chosen.
  get escape() {
    return isOpen('qtyModal') ? 'alone' : 'always';
  },
  enter: applyQuantity,
  number: {
    field: 'qtyInput',
    press: numpadPress,
    erase: numpadClear,
    digits: 6,
    get point() {
      return !find('numpadDot')?.hidden;
    },
  },
});

/** For a bag that has come, or for whoever changes the quantity herself: she must see what she replaces. */
export function openQtyModalForItem(event: Event | null, index: number, isBag = false): void {
  event?.stopPropagation();
  selectedIndex = index;
  const line = cart[index];
  _qtyModalLine = line;
  if (!line) {
    console.warn('[qty] no line', index);
    return;
  }
  // Should the window be cancelled, "+" must act on the row that looks selected.
  window.renderCart?.();
  const refusal = packMessage(line);
  if (refusal) {
    showToast(refusal, 'error');
    return;
  }
  const kind = kindOf(line.unit, Number(shopRules().pos_liter_quick_qty));
  isAdded = isBag && !line.unweighed;
  setText('qtyModalTitle', isAdded ? 'Сколько добавить?' : kind.title);
  const present = formatWeight(line.quantity);
  setText('qtyPresent', isAdded ? `${present}\u00a0+` : line.unweighed ? '' : `вместо\u00a0${present}`);
  setText('qtyModalProduct', line.name);
  setText('qtyUnit', line.unit ?? '');
  setShown('numpadDot', kind.decimals);
  setQtyValue('');
  find('qtyQuickBtns')?.replaceChildren(...kind.quick.map((value) => quickButton(value, kind.usual)));
  // A scan must find no field to type into, or it would pass both the receipt and this window.
  dropFocus();
  showWindow('qtyModal');
}

function quickButton(value: number, usual: number): HTMLElement {
  const className = value === usual ? 'btn active' : 'btn';
  return make('button', { type: 'button', className, onclick: () => setQtyValue(value) }, String(value));
}

function qtyField(): HTMLInputElement | null {
  return find<HTMLInputElement>('qtyInput');
}

export function numpadPress(key: string): void {
  const field = qtyField();
  if (!field) return;
  const before = continued('qtyInput', field.value, key);
  if (key === '.' && before.includes('.')) return;
  field.value = before === '0' && key !== '.' ? key : before + key;
}

export function numpadClear(): void {
  const field = qtyField();
  if (field) field.value = continued('qtyInput', field.value, 'back').slice(0, -1);
}

export function setQtyValue(value: string | number): void {
  const field = qtyField();
  if (field) field.value = String(value);
  markOwn('qtyInput');
}

export function addToQtyValue(step: number): void {
  const sum = thousandths(typed() + step);
  setQtyValue(isWeightUnit(targetLine()?.unit) ? formatWeight(sum) : sum);
}

function typed(): number {
  return Number.parseFloat(qtyField()?.value.replace(',', '.') ?? '') || 0;
}

function targetLine(): CartLine | undefined {
  return cart.find((line) => line === _qtyModalLine);
}

export function applyQuantity(): void {
  const line = targetLine();
  if (!line) showToast('Товара уже нет в чеке — отсканируйте его ещё раз', 'warning');
  else if (!applyTo(line)) return;
  closeQtyModal();
}

function applyTo(line: CartLine): boolean {
  const amount = typed();
  const { smallest } = kindOf(line.unit, 0);
  const tooLittle = amount > 0 ? `Минимальное количество: ${smallest}` : 'Введите количество';
  const present = isAdded ? line.quantity : 0;
  const quantity = thousandths(present + amount);
  const refusal = amount < smallest ? tooLittle : limitMessage(line, amount, present);
  // The next digit begins another number.
  if (amount > 0) markOwn('qtyInput');
  if (refusal) showToast(refusal, refusal === tooLittle ? 'warning' : 'error');
  else {
    window.setQuantity?.(line, quantity);
    showToast(`Количество изменено: ${quantity} ${line.unit}`, 'success', 3000, 'quantity');
  }
  return !refusal;
}

export function closeQtyModal(touch?: MouseEvent): void {
  // The next bag's "Отмена" has come under the finger.
  if (isSecondTouch(touch)) return;
  const line = targetLine();
  _qtyModalLine = undefined;
  dropFocus();
  showWindow('qtyModal', false);
  if (line?.unweighed) window.dropUnweighed?.(line);
  focusSearchInput();
  window.askWaitingWeights?.();
}
