import { dropFocus } from '../../../lib/focus.ts';
import { key } from '../../../lib/parts.ts';
import { showWindow } from '../../../lib/windows.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { tellKeyForNext } from '../../pos-payment/index.ts';

/** They close by their buttons alone, and what stands below them stays as it is. */
const own = ['terminalWaitModal', 'terminalActionModal'];
for (const id of own) defineWindow(id, { escape: 'blocks', keys: tellKeyForNext });
/** The last one is every page's (`pos-core/messages.ts`). */
export const OPERATION_WINDOWS = [...own, 'terminalConfirmModal'];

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
