import { find } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { isOpen, showWindow } from '../../lib/windows.ts';
import { defineWindow } from './registry.ts';

defineWindow('hotkeysHelpModal', { close: closeHotkeysHelp, closesBeside: true });

export function openHotkeysHelp(): void {
  if (!find('hotkeysHelpModal')) return;
  dropFocus();
  showWindow('hotkeysHelpModal');
}

export function closeHotkeysHelp(): void {
  if (!find('hotkeysHelpModal')) return;
  dropFocus();
  showWindow('hotkeysHelpModal', false);
  window.focusSearchInput?.();
}

export function toggleHotkeysHelp(): void {
  if (isOpen('hotkeysHelpModal')) closeHotkeysHelp();
  else openHotkeysHelp();
}
