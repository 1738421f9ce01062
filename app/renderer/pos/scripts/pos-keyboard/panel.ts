import { findById } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { focusSearchInput } from '../pos-core/index.ts';
import { applyKeyboardSize, renderKeyboard, targetField, updateKeyboardPreview } from './keys.ts';

/**
 * The field's own `inputmode`, or null if it had none. It is replaced while the on-screen keyboard is open,
 * so that a tablet's system keyboard stays closed. Undefined when nothing was replaced.
 */
let _vkSavedInputmode: string | null | undefined;
let _vkGuardsAttached = false;

export function openVirtualKeyboard(): void {
  openVirtualKeyboardFor('searchInput');
}

/** Opens the keyboard for a field, or moves it there from another one. */
export function openVirtualKeyboardFor(inputId: string): void {
  const field = findById<HTMLInputElement>(inputId);
  if (!field) return;
  if (inputId !== _vkTargetInputId) detachFromField();
  _vkTargetInputId = inputId;
  keyboardValue = field.value || '';
  updateKeyboardPreview();
  renderKeyboard();
  applyKeyboardSize();
  findById('virtualKeyboard')?.classList.add('show');
  document.body.classList.add('vk-open');
  keepFocusInField();
  attachToField(field);
}

function attachToField(field: HTMLInputElement): void {
  if (field.getAttribute('inputmode') !== 'none') {
    _vkSavedInputmode = field.getAttribute('inputmode');
    field.setAttribute('inputmode', 'none');
  }
  field.addEventListener('input', copyTypedText);
  field.focus();
  try {
    field.setSelectionRange(field.value.length, field.value.length);
  } catch {
    // Fields for numbers have no cursor position that can be set.
  }
}

function detachFromField(): void {
  const field = targetField();
  field?.removeEventListener('input', copyTypedText);
  if (field && _vkSavedInputmode !== undefined) {
    if (_vkSavedInputmode === null) field.removeAttribute('inputmode');
    else field.setAttribute('inputmode', _vkSavedInputmode);
  }
  _vkSavedInputmode = undefined;
}

/** A real keyboard or a scanner has typed into the field. The next on-screen key continues this text. */
function copyTypedText(event: Event): void {
  if (!event.isTrusted) return;
  keyboardValue = (event.target as HTMLInputElement).value;
  updateKeyboardPreview();
}

export function closeVirtualKeyboard(): void {
  dropFocus();
  hidePanel();
  const field = targetField();
  if (field) {
    field.value = keyboardValue;
    field.dispatchEvent(new Event('input', { bubbles: true }));
    field.dispatchEvent(new Event('blur', { bubbles: true }));
  }
  detachFromField();
  // Otherwise the text of another field would appear in the product search.
  if (_vkTargetInputId !== 'searchInput') keyboardValue = '';
  _vkTargetInputId = 'searchInput';
  focusSearchInput();
}

/**
 * Called when a window opens. The search field keeps its text and the cursor, because a scanner may already
 * be typing the next code there.
 */
export function hideSearchKeyboard(): void {
  if (_vkTargetInputId !== 'searchInput') return;
  hidePanel();
  detachFromField();
}

function hidePanel(): void {
  findById('virtualKeyboard')?.classList.remove('show');
  document.body.classList.remove('vk-open');
}

/** A touch on a key must not take the focus from the field, but the key must still get its click. */
function keepFocusInField(): void {
  const panel = findById('virtualKeyboard');
  if (_vkGuardsAttached || !panel) return;
  _vkGuardsAttached = true;
  const markPressedKey = ({ target }: Event) =>
    (target instanceof Element ? target.closest('button') : null)?.classList.add('vk-pressed');
  const unmarkPressedKeys = () => {
    for (const pressed of panel.querySelectorAll('.vk-pressed')) pressed.classList.remove('vk-pressed');
  };
  panel.addEventListener('mousedown', (event) => {
    event.preventDefault();
    markPressedKey(event);
    document.addEventListener('mouseup', unmarkPressedKeys, { capture: true, once: true });
  });
  panel.addEventListener('touchstart', markPressedKey, { passive: true });
  panel.addEventListener('touchend', unmarkPressedKeys);
  panel.addEventListener('touchcancel', unmarkPressedKeys);
}
