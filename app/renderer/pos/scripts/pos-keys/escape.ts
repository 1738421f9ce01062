import { dropFocus } from '../../lib/focus.ts';
import { listOpenWindows } from '../../lib/windows.ts';
import { definedWindowIds, dismissWindow, windowRulesOf } from './window-registry.ts';

/**
 * Closes the open windows, from the lowest one up. Their `escape` rules (window-rules.ts) make exceptions.
 */
export function closeWindowsOnEscape(): void {
  dropFocus();
  const open = listOpenWindows().map(({ id }) => id);
  const escapeOf = (id?: string) => windowRulesOf(id).escape;
  if (escapeOf(open.at(-1)) === 'alone') dismissWindow(open.at(-1)!);
  else {
    const closedWindows = definedWindowIds().filter((id) => escapeOf(id) === 'always' && !open.includes(id));
    const reachableWindows = open.slice(open.findLastIndex((id) => escapeOf(id) === 'blocks') + 1);
    for (const id of [...closedWindows, ...reachableWindows]) if (escapeOf(id) !== 'never') dismissWindow(id);
    window.closeVirtualKeyboard?.();
  }
  window.focusSearchInput?.();
}
