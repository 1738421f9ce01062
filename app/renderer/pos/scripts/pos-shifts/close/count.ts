/**
 * The counted cash, as one sum or note by note. The cashier counts blind: what the drawer should hold is never
 * shown here.
 */

import { tengeNodes } from '../../../lib/amounts.ts';
import { find } from '../../../lib/dom.ts';
import { fieldAmount } from '../../../lib/fields.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { formatNumber } from '../../../lib/format.ts';
import { continued, markLeft, markOwn, ownOf } from '../../../lib/own-number.ts';
import { markActive } from '../../../lib/parts.ts';
import type { NumberField } from '../../../lib/window-rules.ts';
import { amountField, amountIn, groupDigits, typeInto } from '../typed-amount.ts';

/**
 * The order matters: the joined list below is the order in which billNext walks through the rows,
 * and its first entry, 20 000, is selected when nothing else is.
 */
const billDenominations = [20_000, 10_000, 5000, 2000, 1000, 500, 200];
const coinDenominations = [100, 50, 20, 10, 5];
const denominations = [...billDenominations, ...coinDenominations];
/**
 * The longest count the number pad accepts is 9999; a key that would make it longer is ignored.
 */
const MAX_COUNT_DIGITS = 4;

/**
 * Holds the value of the note or coin, not its index. It is null at the start, after the last coin
 * and after clearing.
 */
let currentBillInput: number | null = null;
/** The next digit begins a new number. */
let _billFreshEntry = false;

/**
 * The tabs are marked first, because validateCloseShiftButton reads the active tab from those
 * classes to decide which input counts. A row selected earlier stays selected when the cashier
 * comes back to the notes.
 */
export function switchShiftTab(tabName: 'amount' | 'bills'): void {
  markActive('#shiftStep-count .shift-tab-btn', (tab) => tab.dataset.tab === tabName);
  markActive('#shiftStep-count .shift-tab', (content) => content.id === `shiftTab-${tabName}`);
  if (tabName === 'bills' && currentBillInput === null) selectBillInput(denominations[0]!);
  if (tabName === 'amount') followCount();
  validateCloseShiftButton();
  dropFocus();
}

function isCounting(): boolean {
  return find('shiftStep-count')?.classList.contains('active') ?? false;
}

function isCountedByBills(): boolean {
  return find('shiftTab-bills')?.classList.contains('active') ?? false;
}

// One sum.

function typedCash(): string {
  return fieldAmount('closingCashInput');
}

/** The sum follows the count until somebody types another one. */
function followCount(): void {
  // 'exact' marks a sum that was put in from the count. Text with another mark was not, so it
  // stays, and the count does not overwrite it.
  if (typedCash() !== '' && ownOf('closingCashInput') !== 'exact') {
    markLeft('closingCashInput');
    return;
  }
  // Two notes of 20 000 and three of 500 give "41500". Without any count the field becomes empty
  // instead of "0", because a 0 would pass for a counted empty drawer.
  setClosingCash(countedDenominations().length > 0 ? String(calculateBillsTotal()) : '');
  // The mark lets the next switch to this tab replace the sum with a newer count.
  markOwn('closingCashInput', 'exact');
}

export function setClosingCash(digits: string): void {
  const field = find<HTMLInputElement>('closingCashInput');
  if (field) field.value = groupDigits(digits);
}

export function amountNumpadPress(key: string): void {
  setClosingCash(typeInto('closingCashInput', key));
  validateCloseShiftButton();
}

export function selectAmountInput(): void {
  find('closingCashInput')?.classList.add('active-input');
}

// Notes and coins.

function countField(denomination: number): HTMLInputElement | null {
  return find<HTMLInputElement>(`bill_${denomination}`);
}

/**
 * Empty or unreadable text gives 0, so the sums never meet NaN. To tell an empty field from a
 * typed 0, use countedDenominations.
 */
function countOf(denomination: number): number {
  return Number.parseInt(countField(denomination)?.value ?? '', 10) || 0;
}

/**
 * The field is written first, because the row total, the grand total and the button are all worked
 * out from the fields. No total is stored anywhere else.
 */
function setCount(denomination: number, text: string): void {
  const field = countField(denomination);
  if (!field) return;
  field.value = text;
  updateBillTotal(denomination);
  updateBillsGrandTotal();
  validateCloseShiftButton();
}

/**
 * After a selection the next digit replaces the count that is already in the row instead of being
 * added to its end.
 */
export function selectBillInput(denomination: number): void {
  currentBillInput = denomination;
  _billFreshEntry = true;
  markSelectedRow()?.scrollIntoView({ block: 'nearest' });
}

/**
 * Marks the row that matches currentBillInput and returns it. With null no row matches, so this
 * also removes the old mark.
 */
function markSelectedRow(): HTMLElement | undefined {
  const rows = [...document.querySelectorAll<HTMLElement>('.bill-row')];
  const isSelected = (row: HTMLElement) => Number(row.dataset.denomination) === currentBillInput;
  for (const row of rows) row.classList.toggle('selected', isSelected(row));
  return rows.find(isSelected);
}

/**
 * In a freshly selected row, 7 and then 5 give "7" and "75". A count of "0" is replaced too, so no
 * "05" appears. Backspace works on the existing count even in a fresh row and turns "75" into "7".
 */
export function billNumpadPress(key: string): void {
  if (currentBillInput === null) selectBillInput(denominations[0]!);
  const denomination = currentBillInput!;
  const count = continued(`bill_${denomination}`, countField(denomination)?.value ?? '', key);
  let typed = _billFreshEntry || count === '0' ? key : count + key;
  if (key === 'clear') typed = '';
  else if (key === 'backspace') typed = count.slice(0, -1);
  else if (typed.length > MAX_COUNT_DIGITS) return;
  // From here on digits are appended. A key refused for its length returns earlier and changes
  // neither the flag nor the count.
  _billFreshEntry = false;
  setCount(denomination, typed);
}

/**
 * The click stops here, so handlers on the elements around the button do not see it. The button
 * also gives up the focus, otherwise Space or Enter would press it again.
 */
export function billStep(denomination: number, delta: number, ev?: Event): void {
  ev?.stopPropagation();
  if (ev?.currentTarget instanceof HTMLElement) ev.currentTarget.blur();
  selectBillInput(denomination);
  // The count does not go below 0, and 0 is written as an empty field: 1 with a step of −1 becomes
  // "", so the row no longer counts as filled in.
  setCount(denomination, String(Math.max(0, countOf(denomination) + delta) || ''));
}

/** After the last coin nothing is selected and the sum lights up: the cashier should look at it. */
export function billNext(): void {
  // From 20 000 at index 0 it goes on to 10 000. The 5 has index 11, and index 12 is past the end,
  // so the branch for the end of the list follows.
  const next = currentBillInput === null ? 0 : denominations.indexOf(currentBillInput) + 1;
  if (denominations[next]) {
    selectBillInput(denominations[next]);
    return;
  }
  unselectBills();
  const summary = find('billsSummary');
  if (!summary) return;
  summary.classList.remove('flash');
  // Reading the layout lets the highlight start anew.
  void summary.offsetWidth;
  summary.classList.add('flash');
}

/**
 * Only the selection goes; the counts stay in their fields.
 */
function unselectBills(): void {
  currentBillInput = null;
  _billFreshEntry = false;
  markSelectedRow();
}

/**
 * A typed 0 gets no 'has-count' mark, although countedDenominations includes it.
 */
function updateBillTotal(denomination: number): void {
  const count = countOf(denomination);
  const shown = find(`billTotal_${denomination}`);
  if (shown) shown.textContent = formatNumber(count * denomination);
  shown?.closest('.bill-row')?.classList.toggle('has-count', count > 0);
}

function updateBillsGrandTotal(): void {
  const total = calculateBillsTotal();
  const shown = find('billsGrandTotal');
  shown?.replaceChildren(...tengeNodes(total));
  // The limit itself is included: 50 notes of 20 000 make 1 000 000 and already get the 'long'
  // class.
  shown?.classList.toggle('long', total >= 1_000_000);
}

function calculateBillsTotal(): number {
  return denominations.reduce((sum, denomination) => sum + countOf(denomination) * denomination, 0);
}

/**
 * Empties the fields directly instead of through setCount, so that the grand total and the button
 * are updated once after the loop and not for every row.
 */
export function clearAllBills(): void {
  for (const denomination of denominations) {
    const field = countField(denomination);
    if (field) field.value = '';
    updateBillTotal(denomination);
  }
  unselectBills();
  updateBillsGrandTotal();
  validateCloseShiftButton();
}

/**
 * Tests the text, not the number: "0" is a non-empty string and stays in the list, an empty field
 * drops out.
 */
function countedDenominations(): number[] {
  return denominations.filter((denomination) => countField(denomination)?.value);
}

/** An empty drawer is a typed 0; an empty field says nothing about it. */
export function isCounted(): boolean {
  return isCountedByBills() ? countedDenominations().length > 0 : typedCash() !== '';
}

/** What the close request sends: notes counted on the one tab go along with a sum typed on the other. */
export function countedCash(): { closing_cash: number; bill_counts: Record<string, number> } {
  // A row with a typed 0 is sent as well. Three notes of 500 and a 0 for the 200 give { "200": 0,
  // "500": 3 }.
  const filled = countedDenominations();
  return {
    closing_cash: isCountedByBills() ? calculateBillsTotal() : amountIn('closingCashInput'),
    bill_counts: Object.fromEntries(filled.map((denomination) => [denomination, countOf(denomination)])),
  };
}

/** Grey without an amount; the close itself checks again. */
function validateCloseShiftButton(): void {
  find('closeShiftBtn')?.classList.toggle('btn-inactive', !isCounted());
}

/** What the keyboard types into while the cash is counted. */
export function countedNumber(): NumberField | undefined {
  // Outside the count step there is no field to offer, so these handlers get no digits.
  if (!isCounting()) return undefined;
  if (!isCountedByBills()) return amountField('closingCashInput', amountNumpadPress);
  return {
    ...amountField(`bill_${currentBillInput ?? denominations[0]}`, billNumpadPress),
    // No count is nearly as long as a barcode.
    digits: undefined,
    // Takes a snapshot and returns the function that undoes what was typed since. With no row
    // selected it saves the count of 20 000, because billNumpadPress would select that row and
    // type into it.
    remember() {
      const [row, isFresh] = [currentBillInput, _billFreshEntry];
      const typedInto = row ?? denominations[0]!;
      const count = countField(typedInto)?.value ?? '';
      return () => {
        setCount(typedInto, count);
        // The selection and the flag are restored together with the count, so the next digit
        // continues or replaces the number just as it would have before.
        [currentBillInput, _billFreshEntry] = [row, isFresh];
        markSelectedRow();
      };
    },
  };
}

/**
 * The selection moves on only while the notes are really being counted; on the other tab or in
 * another step the call does nothing.
 */
export function toNextBills(): void {
  if (isCounting() && isCountedByBills()) billNext();
}
