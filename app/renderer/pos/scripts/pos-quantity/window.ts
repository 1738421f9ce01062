import { makeElement } from '../../../lib/elements.ts';
import { pause } from '../../../lib/pause.ts';
import type { CartLine } from '../../globals.ts';
import { shopRules } from '../../lib/context.ts';
import { findById, setShown, setText } from '../../lib/dom.ts';
import { closeShownKeyboard } from '../../lib/fields.ts';
import { dropFocus } from '../../lib/focus.ts';
import { formatWeight, isWeightUnit } from '../../lib/format.ts';
import { roundToThousandths } from '../../lib/line.ts';
import { markedPackText, stockOrBanText } from '../../lib/line-limits.ts';
import { continueOrRestartNumber, setNumberOrigin } from '../../lib/number-origin.ts';
import { isWindowOpen, listOpenWindows, setWindowOpen } from '../../lib/windows.ts';
import { endToasts, focusSearchInput, showToast } from '../pos-core/index.ts';
import { defineWindow, isCodeBeingTyped, isSecondTouch } from '../pos-keys/index.ts';
import { quantityKindOf } from './quantity-kinds.ts';

/**
 * The line that the window changes. An index would not be enough: a scan behind the window selects another
 * line, and earlier lines disappear if the server confirms late that they are parked.
 */
let _qtyModalLine: CartLine | undefined;
/**
 * True for one more bag of goods that are already on the receipt. The scales show only the weight of this
 * bag, so it is added to the line.
 */
let addsToLine = false;
/**
 * Set while the window is open for a scanned product that is still being looked up. `amount` is 0 until the
 * cashier has confirmed a quantity.
 */
let earlyQuantity: { amount: number } | undefined;
/**
 * Milliseconds between two checks whether a scanner is still typing. This is short, so that the window is
 * open before the cashier types the first digit.
 */
const CODE_END_MS = 10;
const LINE_GONE = 'Товара уже нет в чеке — отсканируйте его ещё раз';
const QUANTITY_NOT_SET = 'Количество не записано';
/**
 * F12 doesn't open the payment while this window is open. A cashier who doesn't notice this types the
 * customer's money here. So a large number is refused, but only once, because it may also be grams.
 */
let typedMoney: 'expected' | 'refused' | undefined;
const LEAST_MONEY = 100;

defineWindow('qtyModal', {
  close: closeQtyModal,
  // Escape closes only this window, and not a bundle wizard below it. While this window is closed, Escape
  // still calls `close`, which asks for the next weight if another window has delayed that question.
  get escape() {
    return isWindowOpen('qtyModal') ? 'alone' : 'always';
  },
  enter: applyQuantity,
  keys({ key }) {
    if (key !== 'F12') return false;
    typedMoney ??= 'expected';
    if (typedAmount() === 0) showQuantityFirstNotice();
    return true;
  },
  number: {
    field: 'qtyInput',
    press: numpadPress,
    erase: numpadClear,
    maxDigits: 6,
    get allowsPoint() {
      return !findById('numpadDot')?.hidden;
    },
  },
});

/**
 * Opens the window for a new bag of weighed goods (`isBag`), or because the cashier wants to change a
 * quantity. The window also shows the old quantity, which the typed number replaces or, for a bag, increases.
 */
export function openQtyModalForItem(event: Event | null, index: number, isBag = false): void {
  event?.stopPropagation();
  selectedIndex = index;
  const line = cart[index];
  if (!line) {
    console.warn('[qty] no line', index);
    return;
  }
  // Draw the selection: if the window is cancelled, "+" must change the line that looks selected.
  window.renderCart?.();
  const refusal = markedPackText(line);
  if (refusal) {
    showToast(refusal, 'error');
    return;
  }
  _qtyModalLine = line;
  addsToLine = isBag && !line.unweighed;
  const present = formatWeight(line.quantity);
  fillAndShowWindow(line, addsToLine ? `${present}\u00a0+` : line.unweighed ? '' : `вместо\u00a0${present}`);
}

/** If the window was opened before its product was found, the typed number stays. */
function fillAndShowWindow({ name, unit }: Pick<CartLine, 'name' | 'unit'>, present: string): void {
  const kind = quantityKindOf(unit, Number(shopRules().pos_liter_quick_qty));
  setText('qtyModalTitle', addsToLine ? 'Сколько добавить?' : kind.title);
  setText('qtyPresent', present);
  setText('qtyModalProduct', name);
  setText('qtyUnit', unit);
  setShown('numpadDot', kind.hasDecimals || earlyQuantity !== undefined);
  if (!isWindowOpen('qtyModal')) setQtyValue('');
  findById('qtyQuickBtns')?.replaceChildren(
    ...kind.quickAmounts.map((value) => quickButton(value, kind.usualAmount)),
  );
  // The on-screen keyboard would cover the buttons of this window and type into another field.
  closeShownKeyboard();
  // If a field kept the focus, a scan would be typed there and reach neither receipt nor window.
  dropFocus();
  setWindowOpen('qtyModal');
}

/**
 * Right after a scan, the cashier types the quantity of the scanned product. So the window opens even while
 * the product is still being looked up.
 */
export async function showQuantityModal(): Promise<void> {
  while (isCodeBeingTyped()) await pause(CODE_END_MS);
  // The product may have opened a window with a question of its own.
  if (listOpenWindows().length > 0) return;
  const entry = window.goodsUnderWay?.();
  if (!entry) {
    window.forMeantLine?.((line) => line && openQtyModalForItem(null, cart.indexOf(line)));
    return;
  }
  const entered = { amount: 0 };
  earlyQuantity = entered;
  addsToLine = false;
  fillAndShowWindow({ name: 'Товар ещё ищется…', unit: '' }, '');
  entry.delayedActions.push((line) => {
    if (earlyQuantity === entered) {
      earlyQuantity = undefined;
      setText('qtyModalProduct', QUANTITY_NOT_SET);
      if (line) openQtyModalForItem(null, cart.indexOf(line));
    } else if (entered.amount > 0) queueMicrotask(() => applyLateAmount(line, entered.amount));
  });
}

function applyLateAmount(line: CartLine | undefined, amount: number): void {
  if (line && line === _qtyModalLine) {
    // The window is already open for this line. If it asks for the weight, `amount` is the answer. Otherwise
    // the cashier is typing a newer quantity, so ignore `amount`.
    if (!line.unweighed) return;
    setQtyValue(amount);
    applyQuantity();
    return;
  }
  if (
    line &&
    !line.is_labelled &&
    !markedPackText(line) &&
    setQuantityIfAllowed(line, amount, 0, line.quantity)
  )
    return;
  if (!line || line.is_labelled || isWindowOpen('qtyModal')) {
    showToast(QUANTITY_NOT_SET, 'warning');
    return;
  }
  // The quantity was refused, so show the window again, with the same number.
  openQtyModalForItem(null, cart.indexOf(line));
  setQtyValue(amount);
}

/** The line whose quantity is being typed. */
export const qtyWindowLine = () => _qtyModalLine;

function quickButton(value: number, usual: number): HTMLElement {
  const className = value === usual ? 'btn active' : 'btn';
  return makeElement(
    'button',
    { type: 'button', className, onclick: () => setQtyValue(value) },
    String(value),
  );
}

function qtyField(): HTMLInputElement | null {
  return findById<HTMLInputElement>('qtyInput');
}

export function numpadPress(key: string): void {
  const field = qtyField();
  if (!field) return;
  const before = continueOrRestartNumber('qtyInput', field.value, key);
  if (key === '.' && before.includes('.')) return;
  field.value = before === '0' && key !== '.' ? key : before + key;
}

export function numpadClear(): void {
  const field = qtyField();
  if (field) field.value = continueOrRestartNumber('qtyInput', field.value, 'back').slice(0, -1);
}

export function setQtyValue(value: string | number): void {
  const field = qtyField();
  if (field) field.value = String(value);
  setNumberOrigin('qtyInput');
}

export function addToQtyValue(step: number): void {
  const sum = roundToThousandths(typedAmount() + step);
  setQtyValue(isWeightUnit(targetLine()?.unit) ? formatWeight(sum) : sum);
}

function typedAmount(): number {
  return Number.parseFloat(qtyField()?.value.replace(',', '.') ?? '') || 0;
}

function targetLine(): CartLine | undefined {
  return cart.find((line) => line === _qtyModalLine);
}

function showQuantityFirstNotice(refused?: number): void {
  endToasts('qty-first');
  const { title, hasDecimals } = quantityKindOf(targetLine()?.unit, 0);
  // No bag weighs 100 kg, but a cashier may well sell 144 pieces.
  const text =
    refused && !hasDecimals
      ? `${refused} не принято: похоже на сумму, а оплата ещё не открыта. Если это количество, введите ещё раз`
      : `Оплата ещё не открыта: сначала ${title.toLowerCase()}`;
  showToast(text, 'warning', 5000, 'qty-first');
}

export function applyQuantity(): void {
  const line = targetLine();
  const amount = typedAmount();
  if (typedMoney === 'expected' && amount >= LEAST_MONEY) {
    typedMoney = 'refused';
    setQtyValue('');
    showQuantityFirstNotice(amount);
    return;
  }
  // The next digit starts a new number.
  if (amount > 0) setNumberOrigin('qtyInput');
  if (earlyQuantity && amount > 0) earlyQuantity.amount = amount;
  else if (earlyQuantity) {
    showToast('Введите количество', 'warning');
    return;
  } else if (!line) showToast(_qtyModalLine ? LINE_GONE : QUANTITY_NOT_SET, 'warning');
  else if (!setQuantityIfAllowed(line, amount, addsToLine ? line.quantity : 0)) return;
  _qtyModalLine = undefined;
  closeQtyModal();
}

/**
 * `unseenQuantity` is the old quantity if the cashier has not seen it. Then the notice names it, unless it is
 * 1.
 */
function setQuantityIfAllowed(
  line: CartLine,
  amount: number,
  presentQuantity = 0,
  unseenQuantity = 1,
): boolean {
  const { smallestAmount, hasDecimals } = quantityKindOf(line.unit, 0);
  const tooLittle = amount > 0 ? `Минимальное количество: ${smallestAmount}` : 'Введите количество';
  const quantity = roundToThousandths(presentQuantity + amount);
  const isPossible = amount >= smallestAmount && (hasDecimals || Number.isInteger(amount));
  const refusal = isPossible ? stockOrBanText(line, amount, presentQuantity) : tooLittle;
  if (refusal) showToast(refusal, refusal === tooLittle ? 'warning' : 'error');
  else {
    window.setQuantity?.(line, quantity);
    const replaced = unseenQuantity === 1 ? '' : ` (было ${formatWeight(unseenQuantity)})`;
    showToast(`Количество изменено: ${quantity} ${line.unit}${replaced}`, 'success', 3000, 'quantity');
  }
  return !refusal;
}

export function closeQtyModal(touch?: MouseEvent): void {
  // After "Отмена", the window may ask for the next bag, with "Отмена" under the finger again. So ignore a
  // double touch.
  if (isSecondTouch(touch)) return;
  const cancelledLine = targetLine();
  _qtyModalLine = undefined;
  earlyQuantity = undefined;
  typedMoney = undefined;
  endToasts('qty-first');
  dropFocus();
  setWindowOpen('qtyModal', false);
  if (cancelledLine && (cancelledLine.unweighed || addsToLine)) window.refuseBag?.(cancelledLine);
  focusSearchInput();
  window.askWaitingWeights?.();
}
