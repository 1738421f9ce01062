/** The purposes for which cash is put into the drawer or taken out of it. The shop defines them. */

import { makeElement } from '../../../../lib/elements.ts';
import type { PaymentPurpose } from '../../../globals.ts';
import { currentCashier } from '../../../lib/context.ts';
import { findById } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { askServer } from '../../../lib/server.ts';
import { makeButton, markActive } from '../../../lib/small-elements.ts';

const LIST_TIMEOUT_MS = 5000;

Object.assign(globalThis, { paymentPurposes: [] });

/** The cashier doesn't have to choose a purpose. So if the server does not answer, the old list stays. */
export async function loadPaymentPurposes(): Promise<void> {
  if (window.isOfflineMode) return;
  const { answer } = await askServer<{ purposes: PaymentPurpose[] }>('/api/payment-purposes', {
    timeoutMs: LIST_TIMEOUT_MS,
  });
  if (answer.success) paymentPurposes = answer.purposes ?? [];
}

export function populatePurposeSelect(selectId: string): void {
  const select = findById<HTMLSelectElement>(selectId);
  if (!select) return;
  select.replaceChildren(
    makeElement('option', { value: '' }, 'Выберите назначение'),
    ...paymentPurposes.map(({ id, name }) => makeElement('option', { value: String(id) }, name)),
  );
  select.onchange = () => fillSalaryComment(select);
  if (selectId === 'cashOpsPurpose') {
    findById('cashOpsPurposeChips')?.replaceChildren(...paymentPurposes.map(purposeChip));
  }
}

function purposeChip({ id, name }: PaymentPurpose): HTMLElement {
  const onclick = () => cashOpsPickPurpose(id);
  const chip = makeButton('pos-chip-btn', onclick, name);
  chip.dataset.id = String(id);
  return chip;
}

function cashOpsPickPurpose(id: number): void {
  const select = findById<HTMLSelectElement>('cashOpsPurpose');
  if (!select) return;
  select.value = String(id);
  // The list has no such purpose, so go back to the empty choice.
  if (select.selectedIndex < 0) select.value = '';
  markActive('#cashOpsPurposeChips .pos-chip-btn', (chip) => chip.dataset.id === select.value);
  fillSalaryComment(select);
  dropFocus();
}

/** The cashier's comment before the till replaced it. It comes back when another purpose is chosen. */
let typedComment = '';

/** For a salary, the comment names the cashier, so that reports show whose salary it was. */
function fillSalaryComment(select: HTMLSelectElement): void {
  const user = currentCashier();
  const name = user?.display_name || user?.name || user?.username;
  const comment = findById<HTMLInputElement>('cashOpsComment');
  const isSalary = select.selectedOptions[0]?.text.toLowerCase().includes('заработн');
  if (!name || !comment) return;
  const salaryComment = `ЗП ${name}`;
  const hasSalaryComment = comment.value === salaryComment;
  if (isSalary && !hasSalaryComment) [typedComment, comment.value] = [comment.value, salaryComment];
  else if (!isSalary && hasSalaryComment) comment.value = typedComment;
}

export function chosenPurpose(): PaymentPurpose | null {
  const select = findById<HTMLSelectElement>('cashOpsPurpose');
  const chosen = select?.selectedOptions[0];
  return chosen?.value ? { id: Number(chosen.value), name: chosen.text } : null;
}
