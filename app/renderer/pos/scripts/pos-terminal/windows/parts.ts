import { dropFocus } from '../../../lib/focus.ts';
import { makeButton } from '../../../lib/small-elements.ts';
import { showWindow } from '../../../lib/windows.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { ignoreKeyForNextCustomer } from '../../pos-payment/index.ts';

/** They close by their buttons alone, and what stands below them stays as it is. */
const ownWindows = ['terminalWaitModal', 'terminalActionModal'];
for (const id of ownWindows) defineWindow(id, { escape: 'blocks', keys: ignoreKeyForNextCustomer });
/** The last one is every page's (`pos-core/dialogs.ts`). */
export const OPERATION_WINDOWS = [...ownWindows, 'terminalConfirmModal'];

export function showTerminalWindow(id: string, open = true): void {
  dropFocus();
  showWindow(id, open);
}

export function createButton(
  label: string,
  style: string,
  onclick: (event: MouseEvent) => void,
): HTMLButtonElement {
  return makeButton(`btn ${style}`.trim(), onclick, label);
}
