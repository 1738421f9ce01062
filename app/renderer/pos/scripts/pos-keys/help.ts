import { find } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { isOpen, openWindows, showWindow } from '../../lib/windows.ts';
import { defineWindow } from './registry.ts';

defineWindow('hotkeysHelpModal', { close: closeHotkeysHelp, closesBeside: true });

export function openHotkeysHelp(): void {
  const help = find('hotkeysHelpModal');
  if (!help) return;
  // Under a question that must be answered first it could be neither read nor closed by a touch.
  const covers = (other: Element) => help.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING;
  if (openWindows().some(covers)) return;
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
