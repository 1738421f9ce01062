import { dropFocus } from '../../lib/focus.ts';
import { showWindow } from '../../lib/windows.ts';
import { defineWindow } from '../pos-keys/index.ts';

defineWindow('extraFunctionsModal', { close: closeExtraFunctionsModal, closesBeside: true });

export function openExtraFunctionsModal(): void {
  showWindow('extraFunctionsModal');
}

export function closeExtraFunctionsModal(): void {
  dropFocus();
  showWindow('extraFunctionsModal', false);
}
