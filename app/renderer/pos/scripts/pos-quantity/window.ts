import { make } from '../../../lib/elements.ts';
import { pause } from '../../../lib/pause.ts';
import type { CartLine } from '../../globals.ts';
import { shopRules } from '../../lib/context.ts';
import { find, setShown, setText } from '../../lib/dom.ts';
import { closeShownKeyboard } from '../../lib/fields.ts';
import { dropFocus } from '../../lib/focus.ts';
import { formatWeight, isWeightUnit } from '../../lib/format.ts';
import { thousandths } from '../../lib/line.ts';
import { limitMessage, packMessage } from '../../lib/line-limits.ts';
import { continued, markOwn } from '../../lib/own-number.ts';
import { isOpen, openWindows, showWindow } from '../../lib/windows.ts';
import { endToasts, focusSearchInput, showToast } from '../pos-core/index.ts';
import { defineWindow, isCodeUnderWay, isSecondTouch } from '../pos-keys/index.ts';
import { kindOf } from './kinds.ts';

/** A scan behind the window moves the selection, and the late answer to a hold takes earlier lines away. */
let _qtyModalLine: CartLine | undefined;
/** The scales know nothing of the bags before: what they show joins the line. */
let isAdded = false;
/** The goods are still looked up, and get what she has entered by then. */
let coming: { amount: number } | undefined;
/** A scanner's next character comes sooner than a hand's first one. */
const CODE_END_MS = 10;
const GONE = 'Товара уже нет в чеке — отсканируйте его ещё раз';
const NOT_NOTED = 'Количество не записано';
/**
 * After F12 she believes the payment open, and a large number is the money that she was handed. It is refused only once:
 * it may be grams.
 */
let money: 'expected' | 'refused' | undefined;
const LEAST_SUM = 100;

defineWindow('qtyModal', {
  close: closeQtyModal,
  // Closing asks for the next weight, which another window may have held up. A bundle may wait below to be chosen.
  get escape() {
    return isOpen('qtyModal') ? 'alone' : 'always';
  },
  enter: applyQuantity,
  keys({ key }) {
    if (key !== 'F12') return false;
    money ??= 'expected';
    if (typed() === 0) askFirst();
    return true;
  },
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
  _qtyModalLine = line;
  isAdded = isBag && !line.unweighed;
  const present = formatWeight(line.quantity);
  draw(line, isAdded ? `${present}\u00a0+` : line.unweighed ? '' : `вместо\u00a0${present}`);
}

/** What is typed there already stays: the window was open before its goods came. */
function draw({ name, unit }: Pick<CartLine, 'name' | 'unit'>, present: string): void {
  const kind = kindOf(unit, Number(shopRules().pos_liter_quick_qty));
  setText('qtyModalTitle', isAdded ? 'Сколько добавить?' : kind.title);
  setText('qtyPresent', present);
  setText('qtyModalProduct', name);
  setText('qtyUnit', unit);
  setShown('numpadDot', kind.decimals || coming !== undefined);
  if (!isOpen('qtyModal')) setQtyValue('');
  find('qtyQuickBtns')?.replaceChildren(...kind.quick.map((value) => quickButton(value, kind.usual)));
  // It would lie over these keys, and type into another field.
  closeShownKeyboard();
  // A scan must find no field to type into, or it would pass both the receipt and this window.
  dropFocus();
  showWindow('qtyModal');
}

/** Right behind a scan she means its goods, and types on at once. */
export async function showQuantityModal(): Promise<void> {
  while (isCodeUnderWay()) await pause(CODE_END_MS);
  // The goods may have asked something themselves.
  if (openWindows().length > 0) return;
  const entry = window.goodsUnderWay?.();
  if (!entry) {
    window.forMeantLine?.((line) => line && openQtyModalForItem(null, cart.indexOf(line)));
    return;
  }
  const own = { amount: 0 };
  coming = own;
  isAdded = false;
  draw({ name: 'Товар ещё ищется…', unit: '' }, '');
  entry.steps.push((line) => {
    if (coming === own) {
      coming = undefined;
      setText('qtyModalProduct', NOT_NOTED);
      if (line) openQtyModalForItem(null, cart.indexOf(line));
    } else if (own.amount > 0) queueMicrotask(() => applyLate(line, own.amount));
  });
}

function applyLate(line: CartLine | undefined, amount: number): void {
  if (line && line === _qtyModalLine) {
    // Either its weight is being asked, or she types the number anew.
    if (!line.unweighed) return;
    setQtyValue(amount);
    applyQuantity();
    return;
  }
  if (line && !line.is_labelled && !packMessage(line) && applyTo(line, amount, 0, line.quantity)) return;
  if (!line || line.is_labelled || isOpen('qtyModal')) {
    showToast(NOT_NOTED, 'warning');
    return;
  }
  // Refused: as if the window had never closed.
  openQtyModalForItem(null, cart.indexOf(line));
  setQtyValue(amount);
}

/** Whose quantity is being typed. */
export const askedLine = () => _qtyModalLine;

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

function askFirst(refused?: number): void {
  endToasts('qty-first');
  const text = refused
    ? `${refused} не принято: похоже на сумму, а оплата ещё не открыта. Если это не сумма, введите ещё раз`
    : `Оплата ещё не открыта: сначала ${kindOf(targetLine()?.unit, 0).title.toLowerCase()}`;
  showToast(text, 'warning', 5000, 'qty-first');
}

export function applyQuantity(): void {
  const line = targetLine();
  const amount = typed();
  if (money === 'expected' && amount >= LEAST_SUM) {
    money = 'refused';
    setQtyValue('');
    askFirst(amount);
    return;
  }
  // The next digit begins another number.
  if (amount > 0) markOwn('qtyInput');
  if (coming && amount > 0) coming.amount = amount;
  else if (coming) {
    showToast('Введите количество', 'warning');
    return;
  } else if (!line) showToast(_qtyModalLine ? GONE : NOT_NOTED, 'warning');
  else if (!applyTo(line, amount, isAdded ? line.quantity : 0)) return;
  _qtyModalLine = undefined;
  closeQtyModal();
}

/** `unseen` is a quantity that she has not had before her eyes. */
function applyTo(line: CartLine, amount: number, present = 0, unseen = 1): boolean {
  const { smallest, decimals } = kindOf(line.unit, 0);
  const tooLittle = amount > 0 ? `Минимальное количество: ${smallest}` : 'Введите количество';
  const quantity = thousandths(present + amount);
  const isPossible = amount >= smallest && (decimals || Number.isInteger(amount));
  const refusal = isPossible ? limitMessage(line, amount, present) : tooLittle;
  if (refusal) showToast(refusal, refusal === tooLittle ? 'warning' : 'error');
  else {
    window.setQuantity?.(line, quantity);
    const replaced = unseen === 1 ? '' : ` (было ${formatWeight(unseen)})`;
    showToast(`Количество изменено: ${quantity} ${line.unit}${replaced}`, 'success', 3000, 'quantity');
  }
  return !refusal;
}

export function closeQtyModal(touch?: MouseEvent): void {
  // The next bag's "Отмена" has come under the finger.
  if (isSecondTouch(touch)) return;
  const cancelled = targetLine();
  _qtyModalLine = undefined;
  coming = undefined;
  money = undefined;
  endToasts('qty-first');
  dropFocus();
  showWindow('qtyModal', false);
  if (cancelled && (cancelled.unweighed || isAdded)) window.refuseBag?.(cancelled);
  focusSearchInput();
  window.askWaitingWeights?.();
}
