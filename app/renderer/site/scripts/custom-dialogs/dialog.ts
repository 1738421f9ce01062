import { createDialogHTML } from './markup.ts';
import { type DialogOptions, withDefaultOptions } from './options.ts';

interface Dialog {
  id: number;
  overlay: HTMLElement;
  options: DialogOptions;
  /** The element that had the focus before the dialog. */
  opener: Element | null;
  settle(confirmed: boolean): void;
}

const CANCEL_SELECTOR = '.dialog-cancel-btn, .modal-close';

/** The dialogs that wait for an answer. The topmost one is the last. */
const dialogs = new Map<number, Dialog>();
let lastId = 0;

const topmostDialog = () => [...dialogs.values()].at(-1);

/** Resolves when the dialog has disappeared: to true if the user confirmed it. */
export function showDialog(given: Partial<DialogOptions> = {}): Promise<boolean> {
  const options = withDefaultOptions(given);
  const id = ++lastId;
  document.body.insertAdjacentHTML('beforeend', createDialogHTML(id, options));
  const overlay = document.getElementById(`dialog-overlay-${id}`)!;

  overlay.addEventListener('click', (event) => {
    // Ignore the second click of a double click: the first one has opened the dialog or answered it.
    if (event.detail > 1) return;
    const target = event.target as Element;
    if (target.closest('.dialog-confirm-btn')) answerDialog(id, true);
    else if (target.closest(CANCEL_SELECTOR) || (target === overlay && options.closeOnOverlay))
      answerDialog(id, false);
  });
  setTimeout(() => overlay.classList.add('show'), 10);
  setTimeout(() => {
    // If the user has already moved the focus to "Отмена", Enter must not press the other button.
    if (topmostDialog()?.id !== id || overlay.contains(document.activeElement)) return;
    overlay.querySelector<HTMLElement>('.dialog-confirm-btn')?.focus();
  }, 300);

  return new Promise((settle) => {
    dialogs.set(id, { id, overlay, options, opener: document.activeElement, settle });
  });
}

function answerDialog(id: number, confirmed: boolean): void {
  const dialog = dialogs.get(id);
  if (!dialog) return;
  dialogs.delete(id);
  try {
    (confirmed ? dialog.options.onConfirm : dialog.options.onCancel)?.();
  } finally {
    closeDialog(dialog, confirmed);
  }
}

function closeDialog({ overlay, opener, settle }: Dialog, confirmed: boolean): void {
  overlay.classList.add('closing');
  setTimeout(() => {
    if (overlay.contains(document.activeElement) && opener instanceof HTMLElement) opener.focus();
    overlay.remove();
    settle(confirmed);
  }, 200);
}

export function closeAllDialogs(): void {
  for (const dialog of dialogs.values()) closeDialog(dialog, false);
  dialogs.clear();
}

/** Enter, Escape and Tab reach only the topmost dialog, not the dialogs under it and not the page. */
export function handleDialogKey(event: KeyboardEvent): void {
  const dialog = topmostDialog();
  if (!dialog || !['Enter', 'Escape', 'Tab'].includes(event.key)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  if (event.key === 'Tab') {
    moveFocus(dialog.overlay, event.shiftKey);
    return;
  }
  // A key that is held down repeats. Its first press may have opened this dialog, so the repeats must not
  // answer the dialog.
  if (event.repeat) return;
  if (event.key === 'Escape') {
    if (dialog.options.closeOnEscape) answerDialog(dialog.id, false);
  } else if (!event.shiftKey) {
    const focused = document.activeElement;
    answerDialog(dialog.id, !(dialog.overlay.contains(focused) && focused?.matches(CANCEL_SELECTOR)));
  }
}

/** Keeps the focus inside the dialog. Otherwise Enter would seem to press a button of the page behind it. */
function moveFocus(overlay: HTMLElement, backwards: boolean): void {
  const focusableElements = [
    ...overlay.querySelectorAll<HTMLElement>('a[href], button, input, select, textarea'),
  ];
  if (backwards) focusableElements.reverse();
  const at = focusableElements.indexOf(document.activeElement as HTMLElement);
  focusableElements[(at + 1) % focusableElements.length]?.focus();
}
