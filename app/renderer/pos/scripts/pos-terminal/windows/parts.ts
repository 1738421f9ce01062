import { dropFocus } from '../../../lib/focus.ts';
import { key } from '../../../lib/parts.ts';
import { showWindow } from '../../../lib/windows.ts';
import { defineWindow, isSecondTouch } from '../../pos-keys/index.ts';

/** They close by their buttons alone, and what stands below them stays as it is. */
export const OPERATION_WINDOWS = ['terminalWaitModal', 'terminalActionModal', 'terminalConfirmModal'];
for (const id of OPERATION_WINDOWS)
  defineWindow(id, { escape: 'blocks', scan: 'ignored', serial: 'ignored' });

export function show(id: string, open = true): void {
  dropFocus();
  showWindow(id, open);
}

export function button(
  label: string,
  style: string,
  onclick: (event: MouseEvent) => void,
): HTMLButtonElement {
  return key(`btn ${style}`.trim(), onclick, label);
}

/** One window follows the other at once: the second half of a double tap must not answer what nobody has read. */
export function answerButton(label: string, style: string, answer: () => void): HTMLButtonElement {
  return button(label, style, (click) => {
    if (!isSecondTouch(click)) answer();
  });
}
