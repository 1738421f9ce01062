import { dropFocus, showWindow } from '../../lib/page.ts';

export function openExtraFunctionsModal(): void {
  showWindow('extraFunctionsModal');
}

export function closeExtraFunctionsModal(): void {
  dropFocus();
  showWindow('extraFunctionsModal', false);
}
