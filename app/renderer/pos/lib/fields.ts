/** Text fields that the on-screen keyboard may be serving. */
import { findById } from './dom.ts';

/** The product search, where a scanner types. */
export function searchField(): HTMLInputElement | null {
  return findById<HTMLInputElement>('searchInput');
}

export function fieldText(id: string): string {
  return findById<HTMLInputElement>(id)?.value ?? '';
}

/** An amount as it was typed, without the spaces between its thousands. */
export const fieldAmountText = (id: string) => fieldText(id).replace(/\s/g, '');

/** The keyboard has a copy of its field's text, and would write the old one back. */
export function setFieldText(id: string, text: string): void {
  const field = findById<HTMLInputElement>(id);
  if (field) field.value = text;
  if (window._vkTargetInputId !== id) return;
  keyboardValue = text;
  window.updateKeyboardPreview?.();
}

export function isKeyboardShown(): boolean {
  return findById('virtualKeyboard')?.classList.contains('show') ?? false;
}

/** Only a keyboard that is shown: a hidden one would write its last text into the product search. */
export function closeShownKeyboard(): void {
  if (isKeyboardShown()) window.closeVirtualKeyboard?.();
}
