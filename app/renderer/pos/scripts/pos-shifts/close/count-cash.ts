/**
 * The counted cash: either one sum, or the number of each note and coin. The cashier must not know the
 * expected sum while counting, so it is never shown here.
 */

import { tengeNodes } from '../../../lib/amounts.ts';
import { findById } from '../../../lib/dom.ts';
import { fieldAmountText } from '../../../lib/fields.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { formatNumber } from '../../../lib/format.ts';
import {
  continueOrRestartNumber,
  endNumberEntry,
  numberOriginOf,
  setNumberOrigin,
} from '../../../lib/number-origin.ts';
import { markActive } from '../../../lib/small-elements.ts';
import type { NumberField } from '../../../lib/window-rules.ts';
import { amountInField, amountNumberField, applyKeyToField, groupDigits } from '../typed-amount.ts';

const billDenominations = [20_000, 10_000, 5000, 2000, 1000, 500, 200];
const coinDenominations = [100, 50, 20, 10, 5];
const denominations = [...billDenominations, ...coinDenominations];
const MAX_COUNT_DIGITS = 4;

let currentBillInput: number | null = null;
/** True when the next digit starts a new number. */
let _billFreshEntry = false;

export function switchShiftTab(tabName: 'amount' | 'bills'): void {
  markActive('#shiftStep-count .shift-tab-btn', (tab) => tab.dataset.tab === tabName);
  markActive('#shiftStep-count .shift-tab', (content) => content.id === `shiftTab-${tabName}`);
  if (tabName === 'bills' && currentBillInput === null) selectBillInput(denominations[0]!);
  if (tabName === 'amount') fillCashFromCount();
  validateCloseShiftButton();
  dropFocus();
}

function isCountStepShown(): boolean {
  return findById('shiftStep-count')?.classList.contains('active') ?? false;
}

function isCountedByBills(): boolean {
  return findById('shiftTab-bills')?.classList.contains('active') ?? false;
}

// These functions belong to the tab on which the cashier types the sum.

function typedCashText(): string {
  return fieldAmountText('closingCashInput');
}

/** Fills in the sum of the counted notes and coins, unless the cashier has typed a sum. */
function fillCashFromCount(): void {
  if (typedCashText() !== '' && numberOriginOf('closingCashInput') !== 'exact') {
    endNumberEntry('closingCashInput');
    return;
  }
  setClosingCash(countedDenominations().length > 0 ? String(calculateBillsTotal()) : '');
  setNumberOrigin('closingCashInput', 'exact');
}

export function setClosingCash(digits: string): void {
  const field = findById<HTMLInputElement>('closingCashInput');
  if (field) field.value = groupDigits(digits);
}

export function amountNumpadPress(key: string): void {
  setClosingCash(applyKeyToField('closingCashInput', key));
  validateCloseShiftButton();
}

export function selectAmountInput(): void {
  findById('closingCashInput')?.classList.add('active-input');
}

// These functions belong to the tab on which the cashier counts notes and coins.

function denominationField(denomination: number): HTMLInputElement | null {
  return findById<HTMLInputElement>(`bill_${denomination}`);
}

function denominationCount(denomination: number): number {
  return Number.parseInt(denominationField(denomination)?.value ?? '', 10) || 0;
}

function setDenominationCount(denomination: number, text: string): void {
  const field = denominationField(denomination);
  if (!field) return;
  field.value = text;
  updateBillTotal(denomination);
  updateBillsGrandTotal();
  validateCloseShiftButton();
}

export function selectBillInput(denomination: number): void {
  currentBillInput = denomination;
  _billFreshEntry = true;
  markSelectedRow()?.scrollIntoView({ block: 'nearest' });
}

function markSelectedRow(): HTMLElement | undefined {
  const rows = [...document.querySelectorAll<HTMLElement>('.bill-row')];
  const isSelected = (row: HTMLElement) => Number(row.dataset.denomination) === currentBillInput;
  for (const row of rows) row.classList.toggle('selected', isSelected(row));
  return rows.find(isSelected);
}

export function billNumpadPress(key: string): void {
  if (currentBillInput === null) selectBillInput(denominations[0]!);
  const denomination = currentBillInput!;
  const count = continueOrRestartNumber(
    `bill_${denomination}`,
    denominationField(denomination)?.value ?? '',
    key,
  );
  let typed = _billFreshEntry || count === '0' ? key : count + key;
  if (key === 'clear') typed = '';
  else if (key === 'backspace') typed = count.slice(0, -1);
  else if (typed.length > MAX_COUNT_DIGITS) return;
  _billFreshEntry = false;
  setDenominationCount(denomination, typed);
}

export function billStep(denomination: number, delta: number, ev?: Event): void {
  ev?.stopPropagation();
  if (ev?.currentTarget instanceof HTMLElement) ev.currentTarget.blur();
  selectBillInput(denomination);
  setDenominationCount(denomination, String(Math.max(0, denominationCount(denomination) + delta) || ''));
}

/**
 * Selects the next note or coin. After the last coin nothing is selected, and the total is highlighted,
 * because the cashier should look at it.
 */
export function billNext(): void {
  const next = currentBillInput === null ? 0 : denominations.indexOf(currentBillInput) + 1;
  if (denominations[next]) {
    selectBillInput(denominations[next]);
    return;
  }
  unselectBillRow();
  const summary = findById('billsSummary');
  if (!summary) return;
  summary.classList.remove('flash');
  // Reading the layout restarts the animation.
  void summary.offsetWidth;
  summary.classList.add('flash');
}

function unselectBillRow(): void {
  currentBillInput = null;
  _billFreshEntry = false;
  markSelectedRow();
}

function updateBillTotal(denomination: number): void {
  const count = denominationCount(denomination);
  const element = findById(`billTotal_${denomination}`);
  if (element) element.textContent = formatNumber(count * denomination);
  element?.closest('.bill-row')?.classList.toggle('has-count', count > 0);
}

function updateBillsGrandTotal(): void {
  const total = calculateBillsTotal();
  const element = findById('billsGrandTotal');
  element?.replaceChildren(...tengeNodes(total));
  element?.classList.toggle('long', total >= 1_000_000);
}

function calculateBillsTotal(): number {
  return denominations.reduce((sum, denomination) => sum + denominationCount(denomination) * denomination, 0);
}

export function clearAllBills(): void {
  for (const denomination of denominations) {
    const field = denominationField(denomination);
    if (field) field.value = '';
    updateBillTotal(denomination);
  }
  unselectBillRow();
  updateBillsGrandTotal();
  validateCloseShiftButton();
}

function countedDenominations(): number[] {
  return denominations.filter((denomination) => denominationField(denomination)?.value);
}

/** For an empty drawer the cashier types 0. An empty field means that the cash was not counted. */
export function isCashCounted(): boolean {
  return isCountedByBills() ? countedDenominations().length > 0 : typedCashText() !== '';
}

/** The counted cash for the server. Counted banknotes are sent even if the sum was typed on the other tab. */
export function countedCash(): { closing_cash: number; bill_counts: Record<string, number> } {
  const filled = countedDenominations();
  return {
    closing_cash: isCountedByBills() ? calculateBillsTotal() : amountInField('closingCashInput'),
    bill_counts: Object.fromEntries(
      filled.map((denomination) => [denomination, denominationCount(denomination)]),
    ),
  };
}

/** The button is grey until there is an amount. The closing itself checks that again. */
function validateCloseShiftButton(): void {
  findById('closeShiftBtn')?.classList.toggle('btn-inactive', !isCashCounted());
}

/** The field that gets the digits from the keyboard while the cash is counted. */
export function cashCountNumberField(): NumberField | undefined {
  if (!isCountStepShown()) return undefined;
  if (!isCountedByBills()) return amountNumberField('closingCashInput', amountNumpadPress);
  return {
    ...amountNumberField(`bill_${currentBillInput ?? denominations[0]}`, billNumpadPress),
    // Use the default limit instead of the one for amounts. A longer number is a scanned barcode, because
    // nobody has so many banknotes.
    maxDigits: undefined,
    remember() {
      const [row, isFresh] = [currentBillInput, _billFreshEntry];
      const typedInto = row ?? denominations[0]!;
      const count = denominationField(typedInto)?.value ?? '';
      return () => {
        setDenominationCount(typedInto, count);
        [currentBillInput, _billFreshEntry] = [row, isFresh];
        markSelectedRow();
      };
    },
  };
}

export function selectNextBillRow(): void {
  if (isCountStepShown() && isCountedByBills()) billNext();
}
