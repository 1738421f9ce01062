/*
 * Keeps the extra codes of a new product in the array `window.modalAdditionalCodes` and draws them
 * as tags with a remove button. Each change made here ends in a full redraw, which also writes the
 * codes, joined with "; ", to the field `additional-code`. `initModalAdditionalCodes` must run
 * first, because the other functions expect the array to exist.
 */
import { makeElement } from '../../../../lib/elements.ts';
import { makeCrossButton } from '../../../lib/cross-button.ts';
import { showToast } from '../toasts.ts';
import { createRandomCode } from './codes.ts';
import { findField, setFieldValue } from './fields.ts';

export function initModalAdditionalCodes(): void {
  window.modalAdditionalCodes = [];
  renderModalCodeTags();
}

export function addModalCode(text: string): boolean {
  const code = text.trim();
  if (!code) return false;
  if (window.modalAdditionalCodes.includes(code)) {
    showToast('Этот код уже добавлен', 'warning');
    return false;
  }
  window.modalAdditionalCodes.push(code);
  renderModalCodeTags();
  return true;
}

export function removeModalCode(position: number): void {
  // A caller may pass the -1 of a failed `indexOf`. Without the check, `splice(-1, 1)` would
  // remove the last code.
  if (position >= 0) window.modalAdditionalCodes.splice(position, 1);
  renderModalCodeTags();
}

export function generateModalCode(): void {
  const code = createRandomCode();
  if (addModalCode(code)) showToast(`Добавлен код: ${code}`, 'success');
}

export function handleModalCodeInput(event: KeyboardEvent): void {
  if (event.key !== 'Enter') return;
  event.preventDefault();
  event.stopPropagation();
  const entry = event.target as HTMLInputElement;
  // A refused code, such as a duplicate, stays in the field.
  if (addModalCode(entry.value)) entry.value = '';
}

function renderModalCodeTags(): void {
  const tags = window.modalAdditionalCodes.map((code, position) => {
    // The position is fixed when the tag is drawn. It stays right because each removal redraws the
    // tags.
    const remove = makeCrossButton('code-tag-remove', 'Удалить', () => removeModalCode(position));
    return makeElement('span', { className: 'code-tag' }, code, remove);
  });
  document.getElementById('modal-additional-codes-tags')?.replaceChildren(...tags);
  updateModalHiddenInput();
}

function updateModalHiddenInput(): void {
  setFieldValue(findField('additional-code'), window.modalAdditionalCodes.join('; '));
}
