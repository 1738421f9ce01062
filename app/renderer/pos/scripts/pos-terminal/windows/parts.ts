import { dropFocus } from '../../../lib/focus.ts';
import { makeButton } from '../../../lib/small-elements.ts';
import { setWindowOpen } from '../../../lib/windows.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { ignoreKeyForNextCustomer } from '../../pos-payment/index.ts';

/** These windows close only by their own buttons. Escape closes neither them nor the windows below. */
const ownWindows = ['terminalWaitModal', 'terminalActionModal'];
for (const id of ownWindows) defineWindow(id, { escape: 'blocks', keys: ignoreKeyForNextCustomer });
/** `terminalConfirmModal` is not only for terminals: see `pos-core/dialogs.ts`. */
export const OPERATION_WINDOWS = [...ownWindows, 'terminalConfirmModal'];

export function setTerminalWindowOpen(id: string, open = true): void {
  dropFocus();
  setWindowOpen(id, open);
}

export function createButton(
  label: string,
  style: string,
  onclick: (event: MouseEvent) => void,
): HTMLButtonElement {
  return makeButton(`btn ${style}`.trim(), onclick, label);
}
