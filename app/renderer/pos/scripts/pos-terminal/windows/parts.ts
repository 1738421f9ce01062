import { dropFocus } from '../../../lib/focus.ts';
import { key } from '../../../lib/parts.ts';
import { showWindow } from '../../../lib/windows.ts';
import { defineWindow } from '../../pos-keys/index.ts';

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
