/** Reads and changes text fields, also while the on-screen keyboard types into them. */
import { findById } from './dom.ts';

/** The product search. A scanner types into this field. */
export function searchField(): HTMLInputElement | null {
  return findById<HTMLInputElement>('searchInput');
}

export function fieldText(id: string): string {
  return findById<HTMLInputElement>(id)?.value ?? '';
}

/** An amount as it was typed, without the spaces between the thousands. */
export const fieldAmountText = (id: string) => fieldText(id).replace(/\s/g, '');

/** Also changes the copy in the on-screen keyboard. Otherwise the keyboard would write back the old text. */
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

/** Does nothing if the keyboard is hidden. Closing it again would write its last text into the search. */
export function closeShownKeyboard(): void {
  if (isKeyboardShown()) window.closeVirtualKeyboard?.();
}
