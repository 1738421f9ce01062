/** What cash is put in or taken out for, as the shop names it. */

import { make } from '../../../../lib/elements.ts';
import type { PaymentPurpose } from '../../../globals.ts';
import { cashier } from '../../../lib/context.ts';
import { find } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { key, markActive } from '../../../lib/parts.ts';
import { askServer } from '../../../lib/server.ts';

Object.assign(globalThis, { paymentPurposes: [] });

/** They are optional: without an answer the list keeps what it had. */
export async function loadPaymentPurposes(): Promise<void> {
  if (window.isOfflineMode) return;
  const { answer } = await askServer<{ purposes: PaymentPurpose[] }>('/api/payment-purposes');
  if (answer.success) paymentPurposes = answer.purposes ?? [];
}

export function populatePurposeSelect(selectId: string): void {
  const select = find<HTMLSelectElement>(selectId);
  if (!select) return;
  select.replaceChildren(
    make('option', { value: '' }, 'Выберите назначение'),
    ...paymentPurposes.map(({ id, name }) => make('option', { value: String(id) }, name)),
  );
  select.onchange = () => nameTheSalary(select);
  if (selectId === 'cashOpsPurpose') {
    find('cashOpsPurposeChips')?.replaceChildren(...paymentPurposes.map(purposeChip));
  }
}

function purposeChip({ id, name }: PaymentPurpose): HTMLElement {
  const onclick = () => cashOpsPickPurpose(id);
  const chip = key('pos-chip-btn', onclick, name);
  chip.dataset.id = String(id);
  return chip;
}

function cashOpsPickPurpose(id: number): void {
  const select = find<HTMLSelectElement>('cashOpsPurpose');
  if (!select) return;
  select.value = String(id);
  // No such option: back to the empty choice.
  if (select.selectedIndex < 0) select.value = '';
  markActive('#cashOpsPurposeChips .pos-chip-btn', (chip) => chip.dataset.id === select.value);
  nameTheSalary(select);
  dropFocus();
}

/** What stood there before the cashier's name: it comes back with another purpose. */
let ownComment = '';

/** The reports say whose salary it was. */
function nameTheSalary(select: HTMLSelectElement): void {
  const user = cashier();
  const name = user?.display_name || user?.name || user?.username;
  const comment = find<HTMLInputElement>('cashOpsComment');
  const isSalary = select.selectedOptions[0]?.text.toLowerCase().includes('заработн');
  if (!name || !comment) return;
  const salary = `ЗП ${name}`;
  const isNamed = comment.value === salary;
  if (isSalary && !isNamed) [ownComment, comment.value] = [comment.value, salary];
  else if (!isSalary && isNamed) comment.value = ownComment;
}

export function chosenPurpose(): PaymentPurpose | null {
  const select = find<HTMLSelectElement>('cashOpsPurpose');
  const chosen = select?.selectedOptions[0];
  return chosen?.value ? { id: Number(chosen.value), name: chosen.text } : null;
}
