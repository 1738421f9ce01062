import { dropFocus } from '../../lib/focus.ts';
import { showWindow } from '../../lib/windows.ts';

export function openExtraFunctionsModal(): void {
  showWindow('extraFunctionsModal');
}

export function closeExtraFunctionsModal(): void {
  dropFocus();
  showWindow('extraFunctionsModal', false);
}
