import { findById } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { isWindowOpen, listOpenWindows, setWindowOpen } from '../../lib/windows.ts';
import { defineWindow } from './window-registry.ts';

defineWindow('hotkeysHelpModal', { close: closeHotkeysHelp, closesOnOutsideTouch: true });

export function openHotkeysHelp(): void {
  const help = findById('hotkeysHelpModal');
  if (!help) return;
  // Below another window, the help could be neither read nor closed by a touch.
  const isAboveHelp = (other: Element) =>
    help.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING;
  if (listOpenWindows().some(isAboveHelp)) return;
  dropFocus();
  setWindowOpen('hotkeysHelpModal');
}

export function closeHotkeysHelp(): void {
  if (!findById('hotkeysHelpModal')) return;
  dropFocus();
  setWindowOpen('hotkeysHelpModal', false);
  window.focusSearchInput?.();
}

export function toggleHotkeysHelp(): void {
  if (isWindowOpen('hotkeysHelpModal')) closeHotkeysHelp();
  else openHotkeysHelp();
}
