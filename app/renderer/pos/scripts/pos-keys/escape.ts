import { dropFocus } from '../../lib/focus.ts';
import { openWindows } from '../../lib/windows.ts';
import { definedWindows, dismiss, rulesOf } from './registry.ts';

/** Closes everything that Escape may close, from the lowest window up. */
export function closeAll(): void {
  dropFocus();
  const open = openWindows().map(({ id }) => id);
  const escapeOf = (id?: string) => rulesOf(id).escape;
  if (escapeOf(open.at(-1)) === 'alone') dismiss(open.at(-1)!);
  else {
    const shut = definedWindows().filter((id) => escapeOf(id) === 'always' && !open.includes(id));
    const reached = open.slice(open.findLastIndex((id) => escapeOf(id) === 'blocks') + 1);
    for (const id of [...shut, ...reached]) if (escapeOf(id) !== 'never') dismiss(id);
    window.closeVirtualKeyboard?.();
  }
  window.focusSearchInput?.();
}
